#include "PlugIns/FileAndMiscPackage/MwXcopyAction.h"

#include "Core/Utils/Files.h"
#include "Core/Utils/Path.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

TMwXCopyAction::TMwXCopyAction() : ChangedAfterDate{std::floor(Now().Value)} { EndsWhenAsked = true; }

bool TMwXCopyAction::Execute() {
  TFinally removing([this] {
    if (std::string file = std::exchange(FExcludeFile, {}); !file.empty()) std::remove(file.c_str());
  });
  return TMwExecuteAbstractAction::Execute();
}

std::string TMwXCopyAction::GetExecutable() { return WithoutExpressions(TPathUtils::GetAppPath() + "xcopy"); }

// A relative source is meant from the engine's own folder, as in every other action.
std::string TMwXCopyAction::GetStartingDir(const std::string& exe) {
  const std::string source = TPathUtils::Native(ExpandExpression(Source, false));
  return TPathUtils::IsPathRooted(source) ? FileOps::FolderOf(source) : "";
}

bool TMwXCopyAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  std::string source, destination;
  if (!TryExpandExpression("Source", Source, source, true)) return false;
  builder.AddArgument({}, source, qtDouble);
  if (!TryExpandExpression("Destination", Destination, destination, true)) return false;
  const bool isQuoted = destination.size() > 1 && destination.starts_with('"') && destination.ends_with('"');
  if (isQuoted) destination = destination.substr(1, destination.size() - 2);
  builder.AddArgument({}, TPathUtils::EnsureTrailingDelimiter(destination), qtDouble);
  auto add = [&](std::initializer_list<std::pair<bool, const char*>> switches) {
    for (const auto& [isOn, name] : switches) {
      if (isOn) builder.AddArgument(name, {}, qtNone);
    }
  };
  add({{true, "/Y"}, {true, "/I"}});
  if (!AddExcludeFile(builder)) return false;
  add({{XCopyLogMode == logQuiet, "/Q"},
       {XCopyLogMode == logVerbose, "/F"},
       {XCopyMode == mdRecursive, "/S"},
       {XCopyMode == mdTest, "/L"},
       {XCopyMode == mdDirStructure, "/T"},
       {CopyEmptyDirectories && (XCopyMode == mdRecursive || XCopyMode == mdDirStructure), "/E"},
       {OnlyArchiveFiles, TurnOffArchiveBit ? "/M" : "/A"},
       {CopyHiddenAndSys, "/H"},
       {OverwriteReadOnly, "/R"},
       {CopyAttributes, "/K"},
       {OnlyFilesThatAlreadyExist, "/U"},
       {CopyNetworkedFiles, "/Z"},
       {Verify, "/V"},
       {IgnoreErrors, "/C"},
       {CopyNewerFiles, "/D"}});
  if (CopyFilesChangedAfter) builder.AddArgument("/D:", FormatDateTime("m-d-yyyy", ChangedAfterDate), qtNone);
  add({{CopyUsingShortNames, "/N"}, {CopyFileAuditSettings, "/X"}, {CopyEncryptedIfNotSupportedInDest, "/G"}, {CopyOwnershipAndACL, "/O"}});
  LogInfo("Using command line: xcopy " + builder.GetAsLogString());
  return true;
}

bool TMwXCopyAction::AddExcludeFile(TCommandLine& builder) {
  std::string lines;
  for (int i = 0; i < ExcludeFiles->Count(); ++i) {
    std::string text;
    if (!TryExpandExpression("Excluded file " + std::to_string(i), ExcludeFiles->Get(i), text, false)) return false;
    if (!text.empty()) lines += text + "\n";
  }
  if (lines.empty()) return true;
  if (FileOps::HasWildcards(lines)) {
    LogWarning(
        "Warning: Excluded file list contains wildcard characters. XCopy exclude list does not support wildcards, substring matching "
        "only.");
  }
  try {
    FExcludeFile = TFileInfo::GetTemporaryFileName("xcp");
    TFileWriter::SaveToFile(FExcludeFile, lines, false, TEncoding::UTF8);
  } catch (const Exception& e) {
    return FailWith(*this, {std::string("Could not create temporary file for exclude list. ") + e.what()});
  }
  builder.AddArgument("/EXCLUDE:", FExcludeFile, qtAutoDouble);
  return true;
}

bool TMwXCopyAction::Validate(TMwActionValidationError& error) {
  const bool hasSource = Require(error, Source, "Source", "A source must be specified");
  return Require(error, Destination, "Destination", "A destination must be specified") && hasSource;
}

std::string TMwXCopyAction::GetFormattedDescription() {
  constexpr const char* kTexts[][2] = {
      {"Copy ", " to "}, {"Recursive copy ", " to "}, {"Test copy ", " to "}, {"Create dir structure of ", " in "}};
  const auto& text = kTexts[XCopyMode];
  return GetActionName() + " [ " + text[0] + Source + text[1] + Destination + " ]";
}

const TClass& TMwXCopyAction::Class() {
  using T = TMwXCopyAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwXCopyAction")
      .StoredAs("tmwxcopyaction")
      .Published<&T::Source>("Source")
      .Published<&T::Destination>("Destination")
      .Published<&T::ExcludeFiles>("ExcludeFiles")
      .Published<&T::XCopyMode>("XCopyMode")
      .Published<&T::XCopyLogMode>("XCopyLogMode")
      .Published<&T::OnlyArchiveFiles>("OnlyArchiveFiles")
      .Published<&T::TurnOffArchiveBit>("TurnOffArchiveBit")
      .Published<&T::CopyHiddenAndSys>("CopyHiddenAndSys")
      .Published<&T::OverwriteReadOnly>("OverwriteReadOnly")
      .Published<&T::CopyAttributes>("CopyAttributes")
      .Published<&T::OnlyFilesThatAlreadyExist>("OnlyFilesThatAlreadyExist")
      .Published<&T::CopyUsingShortNames>("CopyUsingShortNames")
      .Published<&T::CopyNetworkedFiles>("CopyNetworkedFiles")
      .Published<&T::CopyNewerFiles>("CopyNewerFiles")
      .Published<&T::CopyFilesChangedAfter>("CopyFilesChnagedAfter")  // so it stands in projects
      .Published<&T::Verify>("Verify")
      .Published<&T::IgnoreErrors>("IgnoreErrors")
      .Published<&T::ChangedAfterDate>("ChangedAfterDate")
      .Published<&T::CopyOwnershipAndACL>("CopyOwnershipAndACL")
      .Published<&T::CopyFileAuditSettings>("CopyFileAuditSettings")
      .Published<&T::CopyEncryptedIfNotSupportedInDest>("CopyEncryptedIfNotSupportedInDest")
      .Published<&T::CopyEmptyDirectories>("CopyEmptyDirectories");
  return info;
}

}  // namespace Brantex
