/*
 * Writes and reads the registry through its single calls and through open keys, each test with
 * files in a folder of its own. Covered are the kinds of values, listing and deleting, writers at
 * the same time, and files that can't be used.
 */
#include "Core/Utils/Registry.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/ProductFiles.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

using namespace std::string_literals;

// Sends both the user's and the machine's files into the temporary folder. The variables are set
// before a test builds its first TRegistry, which fixes its file names when it is made.
struct TRegistryTest : ::testing::Test {
  TRegistryTest() {
    Environment::Set("XDG_CONFIG_HOME", Folder / "user");
    Environment::Set("CORVANE_MACHINE_DIR", Folder / "machine");
  }
  TTempDir Folder;
};

TEST_F(TRegistryTest, ValuesComeBackAsTheirOwnKind) {
  std::string text;
  uint32_t number = 0;
  // Quotes, brackets, line breaks and outer blanks are what XML escapes or may change in an
  // attribute.
  const std::string odd = " \"<a>\" &\r\n\tümlaut ";
  EXPECT_TRUE(RegSetString(HKEY_CURRENT_USER, "Software\\Firm\\Name", odd));
  // Another spelling of the same names must find the value.
  EXPECT_TRUE(RegGetString(HKEY_CURRENT_USER, "SOFTWARE\\firm\\NAME", text));
  EXPECT_EQ(text, odd);
  EXPECT_FALSE(RegGetDWORD(HKEY_CURRENT_USER, "Software\\Firm\\Name", number));
  EXPECT_FALSE(RegGetString(HKEY_LOCAL_MACHINE, "Software\\Firm\\Name", text));

  EXPECT_TRUE(RegSetMultiString(HKEY_LOCAL_MACHINE, "Software\\Classes\\Firm\\List", "a\0b"s));
  // Written below HKEY_LOCAL_MACHINE and read by the other name of the same key.
  EXPECT_TRUE(RegGetMultiString(HKEY_CLASSES_ROOT, "Firm\\List", text));
  EXPECT_EQ(text, "a\0b\0"s);
  // The escape characters force the coded form, in which the percent sign must be coded as well to
  // come back as itself.
  EXPECT_TRUE(RegSetString(HKEY_CURRENT_USER, "Firm\\Coloured", "\x1b[1m100%\x1b"));
  EXPECT_TRUE(RegGetString(HKEY_CURRENT_USER, "Firm\\Coloured", text));
  EXPECT_EQ(text, "\x1b[1m100%\x1b");
  // The largest number that 32 bits hold; the path names a value of the root itself.
  EXPECT_TRUE(RegSetDWORD(HKEY_LOCAL_MACHINE, "\\Count", 4294967295));
  EXPECT_TRUE(RegGetDWORD(HKEY_LOCAL_MACHINE, "\\Count", number));
  EXPECT_EQ(number, 4294967295);
  EXPECT_TRUE(RegSetExpandString(HKEY_CURRENT_USER, "Software\\Firm\\", "%HOME%"));
  EXPECT_FALSE(RegGetString(HKEY_CURRENT_USER, "Software\\Firm\\", text));
  EXPECT_TRUE(RegGetExpandString(HKEY_CURRENT_USER, "Software\\Firm\\", text));
  EXPECT_EQ(text, "%HOME%");
}

TEST_F(TRegistryTest, KeysAreListedAndDeleted) {
  std::string list;
  for (const char* path : {"A\\B\\one", "A\\B\\two", "A\\C\\x"}) ASSERT_TRUE(RegSetString(HKEY_CURRENT_USER, path, "1"));
  EXPECT_TRUE(RegEnumValues(HKEY_CURRENT_USER, "A\\B", list));
  EXPECT_EQ(list, "one\r\ntwo");
  EXPECT_TRUE(RegEnumKeys(HKEY_CURRENT_USER, "A", list));
  EXPECT_EQ(list, "B\r\nC");
  // Only the key before the last "\" is asked for, so "A\D" asks for A, and with a "\" behind it
  // for D.
  EXPECT_TRUE(RegKeyExists(HKEY_CURRENT_USER, "A\\D"));
  EXPECT_FALSE(RegKeyExists(HKEY_CURRENT_USER, "A\\D\\"));
  EXPECT_FALSE(RegDelKey(HKEY_CURRENT_USER, "\\A"));  // it has keys of its own
  EXPECT_TRUE(RegDelValue(HKEY_CURRENT_USER, "A\\B\\one"));
  EXPECT_FALSE(RegDelValue(HKEY_CURRENT_USER, "A\\B\\one"));
  EXPECT_TRUE(RegDelKey(HKEY_CURRENT_USER, "A\\B"));
  EXPECT_FALSE(RegValueExists(HKEY_CURRENT_USER, "A\\B\\two"));
  EXPECT_FALSE(RegSetString(HKEY_CURRENT_USER, "no key", "1"));
  // 0 is no root key, so OpenKey raises and the single call answers false.
  EXPECT_FALSE(RegSetString(0, "A\\x", "1"));

  TRegistry registry(HKEY_CURRENT_USER);
  ASSERT_TRUE(registry.OpenKey("", false));
  // Unlike RegDelKey, this takes the keys below along.
  EXPECT_TRUE(registry.DeleteKey("A"));  // with all that it holds
  EXPECT_FALSE(registry.OpenKey("A\\C", false));
}

TEST_F(TRegistryTest, WritersSideBySideLoseNothing) {
  {
    // The threads are joined at the end of this block, before the values are counted.
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < 4; ++writer) {
      writers.emplace_back([writer] {
        for (int i = 0; i < 10; ++i)
          EXPECT_TRUE(RegSetDWORD(HKEY_CURRENT_USER, "Firm\\" + std::to_string(writer) + "-" + std::to_string(i), 1));
      });
    }
  }
  TRegistry registry(HKEY_CURRENT_USER);
  ASSERT_TRUE(registry.OpenKey("Firm", false));
  // Four writers with ten names each. A write that started from an old copy of the file would
  // leave fewer than 40.
  EXPECT_EQ(registry.GetValueNames().size(), 40u);
}

TEST_F(TRegistryTest, WhatCannotBeReadOrWrittenIsTold) {
  TRegistry registry(HKEY_CURRENT_USER);
  ASSERT_TRUE(registry.OpenKey("Firm", true));
  registry.WriteString("Text", "5");
  EXPECT_EQ(registry.ReadString("none"), "");
  EXPECT_THROW(registry.ReadDWord("none"), ERegistryException);
  EXPECT_THROW(registry.ReadDWord("Text"), ERegistryException);
  // A plain file takes the place of the machine's folder, so the folder can't be made.
  WriteAll(Folder / "machine", "a file in the way");
  EXPECT_THROW(TRegistry(HKEY_LOCAL_MACHINE).OpenKey("Firm", true), Exception);
  // The key is still open, but each write reads the file again and meets the damage.
  WriteAll(GetUserRegistryFileName(), "<registry><key");
  EXPECT_THROW(registry.WriteString("Text", "6"), ERegistryException);
  EXPECT_FALSE(RegSetString(HKEY_CURRENT_USER, "Firm\\Text", "6"));
  // The damaged file must be left as it is and not be replaced by an empty tree.
  EXPECT_EQ(ReadAll(GetUserRegistryFileName()), "<registry><key");
}

TEST_F(TRegistryTest, TellsWhereProgramsAre) {
  EXPECT_EQ(TPathUtils::GetAppPathForApplication("tool.exe"), "");
  EXPECT_TRUE(RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\Tool.exe\\", "/opt/tool"));
  EXPECT_EQ(TPathUtils::GetAppPathForApplication("tool.exe"), "/opt/tool");
}

}  // namespace
}  // namespace Brantex
