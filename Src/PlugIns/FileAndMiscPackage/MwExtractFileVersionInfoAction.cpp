#include "PlugIns/FileAndMiscPackage/MwExtractFileVersionInfoAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/VersionInfo.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

// By the lower ten bits of the number that Windows has for a language; the others tell the country.
std::string LanguageName(int number) {
  static constexpr std::pair<int, const char*> kLanguages[] = {
      // clang-format off
      {0x00, "Neutral"}, {0x01, "Arabic"}, {0x02, "Bulgarian"}, {0x03, "Catalan"}, {0x04, "Chinese"}, {0x05, "Czech"}, {0x06, "Danish"}, {0x07, "German"},
      {0x08, "Greek"}, {0x09, "English"}, {0x0A, "Spanish"}, {0x0B, "Finnish"}, {0x0C, "French"}, {0x0D, "Hebrew"}, {0x0E, "Hungarian"}, {0x10, "Italian"},
      {0x11, "Japanese"}, {0x12, "Korean"}, {0x13, "Dutch"}, {0x14, "Norwegian"}, {0x15, "Polish"}, {0x16, "Portuguese"}, {0x18, "Romanian"},
      {0x19, "Russian"}, {0x1B, "Slovak"}, {0x1D, "Swedish"}, {0x1E, "Thai"}, {0x1F, "Turkish"}, {0x21, "Indonesian"}, {0x22, "Ukrainian"},
      {0x24, "Slovenian"}, {0x25, "Estonian"}, {0x26, "Latvian"}, {0x27, "Lithuanian"}, {0x2A, "Vietnamese"}, {0x39, "Hindi"},
      // clang-format on
  };
  const auto found = std::ranges::find(kLanguages, number & 0x3FF, [](const auto& language) { return language.first; });
  return found == std::end(kLanguages) ? Format("0x%.4x", {number}) : found->second;
}

std::string ValueOf(const std::string& entry, const std::string& path, const TVersionRec& version) {
  static constexpr std::pair<const char*, std::string TVersionRec::*> kEntries[] = {{"FileVersion", &TVersionRec::FileVersion},
                                                                                    {"ProductVersion", &TVersionRec::ProductVersion},
                                                                                    {"CompanyName", &TVersionRec::CompanyName},
                                                                                    {"ProductName", &TVersionRec::ProductName},
                                                                                    {"FileDescription", &TVersionRec::FileDescription},
                                                                                    {"LegalCopyright", &TVersionRec::LegalCopyright},
                                                                                    {"LegalTrademarks", &TVersionRec::LegalTrademarks},
                                                                                    {"InternalName", &TVersionRec::InternalName},
                                                                                    {"OriginalFilename", &TVersionRec::OriginalFilename},
                                                                                    {"Comments", &TVersionRec::Comments},
                                                                                    {"Signature", &TVersionRec::Signature}};
  for (const auto& [name, field] : kEntries) {
    if (entry == name) return version.*field;
  }
  if (TRegularExpression("file\\s*version", {RegExOption::IgnoreCase}).IsMatch(entry)) return version.FileVersion;
  if (TRegularExpression("product\\s*version", {RegExOption::IgnoreCase}).IsMatch(entry)) return version.ProductVersion;
  const std::string custom = TVersionInfo::GetCustomValue(path, entry);
  if (!custom.empty()) return custom;
  const std::string plain = Text::Same(entry, "Company") ? "CompanyName" : Text::Replace(entry, " ", "");  // as people write them
  for (const auto& [name, field] : kEntries) {
    if (Text::Same(plain, name)) return version.*field;
  }
  return Text::Same(plain, "Language") ? LanguageName(version.Language) : std::string();
}

}  // namespace

bool TMwExtractFileVerInfoAction::Execute() {
  std::string path;
  if (!Expand("Filename", FileName, path)) return false;
  for (int i = 0; i < VerInfoList->Count(); ++i) {
    const std::string variable = VerInfoList->GetValueFromIndex(i);
    if (!IsVariableDefined(variable)) return FailWith(*this, {"Variable : " + variable + " - is not defined"});
  }
  if (!FileOps::IsFile(path)) return FailWith(*this, {"File " + path + " does not exist"});
  if (VerInfoList->Empty()) return FailWith(*this, {"No version info fields configured"});
  LogInfo("Getting file version information for " + path);

  std::vector<std::string> values(size_t(VerInfoList->Count()));
  bool complete = true;
  try {
    const TStatusTag problem = IgnoreVerBlockMissing ? TStatusTag::Warning : TStatusTag::Error;
    const TVersionRec version = TVersionInfo::GetVersion(path, [&](const std::string& text) { SendMessage(text, problem); });
    if (!version.Loaded && !IgnoreVerBlockMissing) return FailWith(*this, {"Getting file version information failed"});
    for (size_t i = 0; i < values.size() && version.Loaded; ++i) {
      const std::string entry = VerInfoList->GetName(int(i));
      values[i] = ValueOf(entry, path, version);
      if (!values[i].empty()) {
        LogInfo(entry + " is " + values[i]);
        continue;
      }
      complete = false;
      SendMessage("Version Information " + entry + " not found", IgnoreIfNotFound ? TStatusTag::Warning : TStatusTag::Error);
    }
  } catch (const Exception& e) {
    return FailWith(*this, {"GetFileVersionStrings failed", e.what()});
  }
  if (!complete && !IgnoreIfNotFound) return FailWith(*this, {"Getting file version information failed"});
  SetVariables(values);
  return true;
}

void TMwExtractFileVerInfoAction::SetVariables(const std::vector<std::string>& values) {
  for (size_t i = 0; i < values.size(); ++i) SetResult(*this, VerInfoList->GetValueFromIndex(int(i)), values[i]);
  LogSuccess("Version information successfully retrieved");
}

void TMwExtractFileVerInfoAction::RenameVariableReference(const TStrings& renames) {
  for (int i = 0; i < VerInfoList->Count(); ++i) {
    for (int j = 0; j < renames.Count(); ++j) {
      if (Text::Same(VerInfoList->GetValueFromIndex(i), renames.GetName(j)))
        VerInfoList->SetValueFromIndex(i, renames.GetValueFromIndex(j));
    }
  }
}

bool TMwExtractFileVerInfoAction::Validate(TMwActionValidationError& error) {
  return Require(error, FileName, "FileName", "Filename has not been set");
}

// clang-format off
const TClass& TMwExtractFileVerInfoAction::Class() {
  using T = TMwExtractFileVerInfoAction;
  static const TClass& info = Describe<T, TMwAction>("TMwExtractFileVerInfoAction")
      .Title("Extract Version Info").HelpPage(3280, "Plugins\\ExtractFileVersion.html")
      .StoredAs("tmwextractfileverinfoaction")
      .Summary("Reads the version information of a Windows program or library.")
      .Sample(R"(tmwextractfileverinfoaction
begin
  filename = "%PROJECTDIR%/program.exe"
  verinfolist = "FileVersion=NAME"
end)")
      .Published<&T::IgnoreVerBlockMissing>("IgnoreVerBlockMissing").Help("Whether a file without version information is no failure")
      .Published<&T::FileName>("FileName").Caption("Filename").Help("The name of the file to query for version information")
      .Published<&T::VerInfoList>("VerInfoList").Caption("Version Info List")
          .Help("What to read and the variable that gets it, one pair in each line, such as FileVersion=VERSION")
      .Published<&T::IgnoreIfNotFound>("IgnoreIfNotFound").Caption("Ignore If Not Found")
          .Help("Set to true to ignore any version information names that aren't found in the file.");
  return info;
}

}  // namespace Brantex
