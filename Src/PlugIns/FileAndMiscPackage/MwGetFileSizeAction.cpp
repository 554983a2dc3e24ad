#include "PlugIns/FileAndMiscPackage/MwGetFileSizeAction.h"

#include "Core/Actions/FileSpec.h"

#include "Platform/Format.h"

namespace Brantex {

std::string FormatFileSize(int64_t bytes) {
  constexpr int64_t kKilo = 1024, kMega = kKilo * 1024, kGiga = kMega * 1024;
  if (bytes < kKilo) return Format("%d bytes", {bytes});
  if (bytes < kMega) return Format("%1.1n KB", {double(bytes) / kKilo});
  if (bytes < kGiga) return Format("%1.1n MB", {double(bytes) / kMega});
  return Format("%1.2n GB", {double(bytes) / kGiga});
}

bool TMwGetFileSizeAction::Execute() {
  TTotal total;
  if (!(UseFileSet ? MeasureFileSet(total) : MeasureFiles(total))) return false;
  if (IsStopSignalled()) return false;
  const std::string formatted = FormatFileSize(total.Bytes);
  LogInfo("Total Files : " + std::to_string(total.Files));
  LogInfo("Total Size in Bytes : " + std::to_string(total.Bytes));
  LogInfo("Total formatted size : " + formatted);
  if (!ValueInBytesVariable.empty()) SetResult(*this, ValueInBytesVariable, total.Bytes);
  if (!FormattedSizeVariable.empty()) SetResult(*this, FormattedSizeVariable, formatted);
  LogSuccess("Success");
  return true;
}

bool TMwGetFileSizeAction::MeasureFileSet(TTotal& total) {
  if (FileSetName.empty()) return FailWith(*this, {"Error - FileSet name is blank"});
  const auto files = FilesOfFileSet(*this, FileSetName);
  if (!files) return FailWith(*this, {"Could not find FileSet: " + FileSetName});
  for (const std::string& file : *files) total.Bytes += FileOps::SizeOf(file);
  total.Files = int(files->size());
  LogInfo("Source : " + FileSetName);
  return true;
}

bool TMwGetFileSizeAction::MeasureFiles(TTotal& total) {
  if (FileName.empty()) return FailWith(*this, {"Error - File name is blank"});
  TFileSpec spec;
  if (!Expand("Filename", FileName, spec)) return false;
  const bool isFolder = spec.Path.ends_with('/');
  const FileOps::TWalk walk{
      .Recurse = isFolder, .Included = FileOps::Folders, .Unreadable = [this](const EOSError& e) { LogWarning(e.what()); }};
  try {
    ForEachEntry(*this, isFolder ? TFileSpec{spec.Path + "*"} : spec, FileOps::Hidden, walk, [&](const FileOps::TEntry& entry) {
      total.Bytes += FileOps::SizeOf(entry.Path);
      ++total.Files;
      return true;
    });
  } catch (const EOSError& e) {
    return FailWith(*this, {e.what()});
  }
  LogInfo("Source : " + spec.Path);
  return true;
}

std::string TMwGetFileSizeAction::GetFormattedDescription() {
  return GetActionName() + " [" + (UseFileSet ? "FileSet: " + FileSetName : FileName) + "]";
}

bool TMwGetFileSizeAction::Validate(TMwActionValidationError& error) {
  return UseFileSet ? Require(error, FileSetName, "FileSetName", "FileSet name is blank")
                    : Require(error, FileName, "FileName", "File name is blank");
}

// clang-format off
const TClass& TMwGetFileSizeAction::Class() {
  using T = TMwGetFileSizeAction;
  static const TClass& info = Describe<T, TMwAction>("TMwGetFileSizeAction")
      .Title("Get File Size").HelpPage(8230, "Plugins\\GetFileSize.html")
      .StoredAs("tmwgetfilesizeaction")
      .Summary("Adds up the sizes of files.")
      .Sample(R"(tmwgetfilesizeaction
begin
  filename = "%PROJECTDIR%/*.txt"
  valueinbytesvariable = NAME
end)")
      .Section("File Size")
      .Published<&T::FileName>("FileName").Caption("Filename")
          .Help("A file, a mask such as /srv/*.iso, or a folder with \"/\" at its end for all in it. What is missing counts as 0 bytes")
      .Published<&T::FileSetName>("FileSetName").Caption("FileSet Name").Help("The name of the file set; needs usefileset")
          .Needs("usefileset")
      .Published<&T::UseFileSet>("UseFileSet").Caption("Use FileSet").Help("Whether a file set says which files")
      .Published<&T::FormattedSizeVariable>("FormattedSizeVariable").Caption("Formatted Size Variable")
          .Help("Gets the size to be read, such as 2.9 MB")
      .Published<&T::ValueInBytesVariable>("ValueInBytesVariable").Caption("Value In Bytes Variable").Help("Gets the size in bytes");
  return info;
}

}  // namespace Brantex
