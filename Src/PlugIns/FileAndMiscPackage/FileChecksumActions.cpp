#include "PlugIns/FileAndMiscPackage/FileChecksumActions.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Hash.h"
#include "Core/Utils/Path.h"

namespace Brantex {

std::string GetFileMD5(TMwAction& action, const std::string& path) {
  try {
    return Text::Upper(THash::GetHashStringFromFile(path, TFileHashAlgorithm::MD5, [&] { return action.IsStopSignalled(); }));
  } catch (const EOSError&) {
    throw Exception("Hash of file " + path + " failed");
  }
}

bool TFileChecksumAction::Execute() {
  std::string file, checksum;
  if (!TryGetChecksum("FileName", FileName, "", file, checksum)) return false;
  LogInfo(LongKind() + " for " + file + " is " + checksum);
  try {
    if (!MwVariable.empty()) SetVariable(MwVariable, checksum);
  } catch (const Exception& e) {
    return FailWith(*this, {"Couldn't compute " + LongKind() + ":", e.what()});
  }
  if ((FailIfDiffToFile && !CompareFile(checksum)) || (FailIfDiffToValue && !CompareValue(checksum))) return false;
  if ((!FailIfDiffToFile && !CompareToFile.empty()) || (!FailIfDiffToValue && !CompareToValue.empty())) {
    ActionLog().WarnOnce("uncompared", "The " + Kind() + " isn't compared: that needs Fail if Different, too");
  }
  LogSuccess("Success");
  return true;
}

bool TFileChecksumAction::TryGetChecksum(const std::string& propertyName, const TFileName& value, const std::string& which,
                                         std::string& file, std::string& checksum) {
  if (!Expand(propertyName, value, file)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"File not found: " + file});
  try {
    checksum = GetChecksum(file, which);
  } catch (const Exception& e) {
    return FailWith(*this, {e.what()});
  }
  return true;
}

bool TFileChecksumAction::CompareFile(const std::string& checksum) {
  std::string file, other;
  if (!TryGetChecksum("Compare to File", CompareToFile, " for file 2", file, other)) return false;
  if (!IsSame(checksum, other)) return FailWith(*this, {Kind() + " don't match", "File 2 " + Kind() + ": " + other});
  LogSuccess(Kind() + " matches file: " + file);
  return true;
}

bool TFileChecksumAction::CompareValue(const std::string& checksum) {
  std::string expected;
  if (!Expand("Compare to " + Kind(), CompareToValue, expected)) return false;
  if (!IsSame(checksum, expected)) return FailWith(*this, {Kind() + " don't match", "Compare to " + Kind() + ": " + expected});
  LogSuccess(Kind() + (Kind() == "CRC" ? " matches: " : " matches ") + CompareToValue);
  return true;
}

std::string TFileChecksumAction::GetFormattedDescription() {
  auto nameOf = [](const std::string& path) { return FileOps::NameOf(TPathUtils::Native(path)); };
  std::string comparisons;
  if (FailIfDiffToFile) comparisons += " and compare to file: " + nameOf(CompareToFile);
  if (FailIfDiffToValue) comparisons += " and compare to " + (Kind() == "CRC" ? "CRC32" : Kind()) + ": " + CompareToValue;
  return GetActionName() + " [" + (comparisons.empty() ? FileName : nameOf(FileName)) + comparisons + "]";
}

bool TFileChecksumAction::Validate(TMwActionValidationError& error) {
  return Require(error, FileName, "FileName", "Filename has not been set");
}

void TFileChecksumAction::GetPropertyAlias(TStrings& list) {
  TMwAction::GetPropertyAlias(list);
  FillIn(list, "{kind}", LongKind());
}

void TFileChecksumAction::GetPropertyHelp(TStrings& list) {
  TMwAction::GetPropertyHelp(list);
  FillIn(list, "{kind}", LongKind());
}

// clang-format off
const TClass& TFileChecksumAction::Class() {
  using T = TFileChecksumAction;
  static const TClass& info = Describe<T, TMwAction>("TFileChecksumAction")
      .Abstract()
      .Section("File {kind}")
      .Published<&T::FileName>("FileName").Caption("Filename").Help("Name of file to calculate the {kind}")
      .Published<&T::MwVariable>("MwVariable").Caption("Variable").Help("Save the value of the file's {kind} to the variable")
      .Published<&T::FailIfDiffToFile>("FailIfDiffToFile").Caption("Fail if Different to File")
          .Help("The action will fail if the {kind} of the main file is different from the {kind} of the comparison file")
      .Published<&T::CompareToFile>("CompareToFile").Caption("Comparison filename")
          .Help("The second file; needs failifdifftofile").Needs("failifdifftofile");
  return info;
}
// clang-format on

// ---- CRC32 -----------------------------------------------------------------------------------------------------------------------------

std::string TMwFileCRCAction::GetChecksum(const std::string& path, const std::string& which) {
  try {
    const std::string text = TFileInfo::GetFileCRC(path, [this] { return IsStopSignalled(); });
    return UseDecimal ? std::to_string(std::stoul(text.substr(1), nullptr, 16)) : text;
  } catch (const Exception& e) {
    throw Exception("Error getting crc32" + which + " : " + e.what());
  }
}

// clang-format off
const TClass& TMwFileCRCAction::Class() {
  using T = TMwFileCRCAction;
  static const TClass& info = Describe<T, TFileChecksumAction>("TMwFileCRCAction")
      .Title("Calculate File CRC32", "Checksum").HelpPage(3290, "Plugins\\FileCRC.html")
      .StoredAs("tmwfilecrcaction")
      .Summary("Computes the CRC32 of a file, and compares it.")
      .Sample(R"(tmwfilecrcaction
begin
  filename = "%PROJECTDIR%/file.txt"
  mwvariable = NAME
end)")
      .Published<&T::FailIfDiffToValue>("FailIfDiffToCRC").Caption("Fail if Different to CRC")
          .Help("The action will fail if the {kind} of the main file is different from this specified {kind}")
      .Published<&T::CompareToValue>("CompareToCRC").Caption("Comparison CRC")
          .Help("The CRC32 to expect, just as the log shows it: $6751FC53, with usedecimal 1733426259; needs failifdifftocrc")
          .Needs("failifdifftocrc")
      .Published<&T::UseDecimal>("UseDecimal").Caption("Use Decimal")
          .Help("CRCs can be presented as in hexadecimal or decimal - checking this option will use the decimal format, otherwise "
                "hexadecimal will be used")
      .Redeclare("MwVariable").Help("Gets the CRC32 as $6751FC53 or, with usedecimal, as 1733426259");
  return info;
}
// clang-format on

// ---- MD5 -------------------------------------------------------------------------------------------------------------------------------

// clang-format off
const TClass& TMwFileMD5Action::Class() {
  using T = TMwFileMD5Action;
  static const TClass& info = Describe<T, TFileChecksumAction>("TMwFileMD5Action")
      .Title("Calculate File MD5", "Checksum").HelpPage(3300, "Plugins\\FileMD5.html")
      .StoredAs("tmwfilemd5action")
      .Summary("Computes the MD5 sum of a file, and compares it.")
      .Sample(R"(tmwfilemd5action
begin
  filename = "%PROJECTDIR%/file.txt"
  mwvariable = NAME
end)")
      .Published<&T::FailIfDiffToValue>("FailIfDiffToMD5").Caption("Fail if Different to MD5")
          .Help("The action will fail if the {kind} of the main file is different from this specified {kind}")
      .Published<&T::CompareToValue>("CompareToMD5").Caption("Comparison MD5").Help("The MD5 sum to expect; needs failifdifftomd5")
          .Needs("failifdifftomd5");
  return info;
}

}  // namespace Brantex
