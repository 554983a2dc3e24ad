#include "Core/ProjectObjects/VersionInfoContainer.h"

namespace Brantex {
namespace {

using testing::HasSubstr;
using testing::Not;

const TVersionInfoContainer::TTryExpandProc cAsItIs = [](const std::string&, const std::string& value, std::string& result) {
  return result = value, true;
};

std::string ScriptOf(TVersionInfoContainer& version) {
  TStrings script;
  script.LineBreak = "\n";
  EXPECT_TRUE(version.GenerateVersionInfoRC(script, "Tool", true));
  return script.GetText();
}

TEST(VersionScript, HasNumbersTextsAndLanguage) {
  TVersionInfoContainer version(cAsItIs);
  version.Numbers = {1, 2, 3, 4};
  version.VersionInfoKeys.SetText("InternalName=$(modulename)\nComments= \nSpecialBuildDetails=x\n");
  EXPECT_EQ(ScriptOf(version), R"(1 VERSIONINFO
FILEVERSION 1,2,3,4
PRODUCTVERSION 1,2,3,4
FILEFLAGSMASK 0x3FL
FILEFLAGS 0x00L
FILEOS 0x40004L
FILETYPE 0x1L
FILESUBTYPE 0x00L
BEGIN
    BLOCK "StringFileInfo"
    BEGIN
         BLOCK "040904E4"
         BEGIN
              VALUE "InternalName", "Tool\0"
              VALUE "FileVersion", "1.2.3.4\0"
              VALUE "ProductVersion", "\0"
         END
    END
    BLOCK "VarFileInfo"
    BEGIN
         VALUE "Translation", 0x0409, 1252
    END
END
)");
}

TEST(VersionScript, TakesTheFilesVersionFromTheProduct) {
  TVersionInfoContainer version(cAsItIs);
  version.LinkFileAndProductVersion = false;
  version.ProductVersion = "2.05.0.7";
  EXPECT_THAT(ScriptOf(version), HasSubstr("\nFILEVERSION 2,5,0,7\nPRODUCTVERSION 2,5,0,7\n"));
  TStrings script;
  EXPECT_FALSE(version.GenerateVersionInfoRC(script, "", false, [](std::string&, std::string&) { return false; }));
  EXPECT_EQ(script.Count(), 0);
}

struct TFakeSet : IPropertySet {
  TFakeSet(std::string type, std::vector<std::string> values) : Type(std::move(type)), Values(std::move(values)) {}
  std::string GetCategory() const override { return {}; }
  std::string GetName() const override { return {}; }
  void SetName(const std::string&) override {}
  void Reset() override {}
  std::string TypeName() const override { return Type; }
  bool HasProperty(const std::string&) override { return true; }
  std::string GetPropertyAsString(const std::string& name, bool) override { return Values.GetValue(name); }
  void SetPropertyAsString(const std::string&, const std::string&, bool) override {}
  bool CanAcceptValue(const std::string&, const std::string&, std::string&) override { return true; }
  std::vector<std::string> GetMemberNames(bool) override {
    std::vector<std::string> names;
    for (int i = 0; i < Values.Count(); ++i) names.push_back(Values.GetName(i));
    return names;
  }
  std::string GetPropertyAlias(const std::string&) override { return {}; }
  TStrings& GetExcludedProperties() override { return Values; }
  std::string ToString() override { return {}; }
  std::string Type;
  TStrings Values;
};

TEST(VersionScript, TakesOverAPropertySet) {
  TVersionInfoContainer version(cAsItIs);
  version.VersionInfoKeys.SetText("Old=kept\n");
  TFakeSet numbers("Win32 Version Numbers", {"Name=x", "MajorVersion=5", "BuildVersion=many"});
  version.LoadFromPropertySet(numbers);
  EXPECT_EQ(version.GetFileVersion(), "5.0.0.0");
  EXPECT_EQ(version.VersionInfoKeys.GetValue("Old"), "kept");

  TFakeSet info("Win32 Version Info", {"FileTypeDRV=True", "DLL=False", "FileFlagSpecial=True", "DebugBuild=False", "Locale=1031",
                                       "CompanyName=Us", "FileVersionString=five", "AutoUpdateFileVersionString=False"});
  version.LoadFromPropertySet(info);
  const std::string script = ScriptOf(version);
  for (const char* line : {"FILEFLAGS 0x20L", "FILETYPE 0x3L", "\"040704E4\"", "\"CompanyName\", \"Us\\0\"", "\"FileVersion\", \"five\\0\"",
                           "\"FileFlagSpecial\", \"True\\0\""}) {
    EXPECT_THAT(script, HasSubstr(line));
  }
  EXPECT_THAT(script, Not(HasSubstr("Old")));
  TFakeSet other(".Net Assembly Info", {});
  EXPECT_THROW(version.LoadFromPropertySet(other), Exception);
}

}  // namespace
}  // namespace Brantex
