/*
 * Pins down how paths are expanded, shortened, taken apart and searched for, and which folders the
 * environment chooses. Backslashes are taken as slashes in many of the cases, and the tests use
 * temporary folders so that the results don't hang on the machine.
 */
#include "Core/Utils/Path.h"

#include "Platform/Environment.h"

namespace Brantex {
namespace {

namespace fs = std::filesystem;

TEST(Path, ExpandsWithoutMovingTheProcess) {
  TTempDir dir;
  fs::create_directories(dir / "a/b");
  const fs::path here = fs::current_path();
  // The ".." is resolved against the base: from a/b it leads to a/x.txt.
  EXPECT_EQ(TPathUtils::ExpandRelativePath("..\\x.txt", dir / "a\\b"), dir / "a/x.txt");
  EXPECT_EQ(TPathUtils::ExpandRelativePath("sub/", dir / "a"), dir / "a/sub/");
  EXPECT_EQ(TPathUtils::ExpandRelativePath("/etc/./hosts", dir / "a"), "/etc/hosts");
  EXPECT_EQ(TPathUtils::ExpandRelativePath("C:\\x", dir / "a"), "C:/x");
  EXPECT_EQ(TPathUtils::ExpandRelativePath("a:b", dir / "a"), dir / "a/a:b") << "a name, and no drive";
  // A base that doesn't exist is passed over, and the current folder takes its place.
  EXPECT_EQ(TPathUtils::ExpandRelativePath("x", dir / "missing"), (here / "x").string());
  EXPECT_EQ(TPathUtils::ExpandRelativePath("x"), (here / "x").string());
  EXPECT_EQ(fs::current_path(), here);
}

// A ".." that would climb out of the base stays in the text: "../c" below "/a/b" comes back as
// "/a/b/../c". Without a base, "/a/b/../../../c" stops at the root and gives "/c", while "a/.."
// stays as it is and doesn't become empty.
TEST(Path, ResolvesDotsButNeverOutOfTheBase) {
  // clang-format off
  struct { const char *base, *path, *result; } cases[] = {
      {"/a", "b\\..\\c", "/a/c"},          {"/a/b", "../c", "/a/b/../c"},    {"/a/b", "../bc", "/a/b/../bc"}, {"/a/", "/a/x/../y/", "/a/y/"},
      {"/a", "/other/./x", "/other/./x"},  {"/a", "", ""},                   {"", "/a/b/../../../c", "/c"},    {"", "a/../b", "b"},
      {"", "../b", "../b"},                {"", "a/b/..", "a"},              {"", "/a/..", "/"},               {"", "a/..", "a/.."},
  };
  // clang-format on
  for (auto& c : cases) EXPECT_EQ(TPathUtils::CompressRelativePath(c.base, c.path), c.result) << c.base << " + " << c.path;
}

TEST(Path, TakesPathsApart) {
  EXPECT_EQ(TPathUtils::ExtractRelativePath("/a/b/c.txt", "/a"), "b/c.txt");
  // "/ab" begins with the letters of "/a" but doesn't lie below it, so the path comes back whole.
  EXPECT_EQ(TPathUtils::ExtractRelativePath("/ab/c.txt", "/a"), "/ab/c.txt");
  EXPECT_EQ(TPathUtils::GetParentDir("/a/b/"), "/a/");
  EXPECT_EQ(TPathUtils::GetParentDir("a\\b"), "a/");
  EXPECT_EQ(TPathUtils::GetParentDir("name"), "name");
  EXPECT_TRUE(TPathUtils::IsRelativePath(".\\x"));
  EXPECT_FALSE(TPathUtils::IsRelativePath("\\x"));
  EXPECT_EQ(TPathUtils::RemoveTrailingPathDelimiter("/"), "/");
}

TEST(Path, FindsProgramsAndFiles) {
  TTempDir dir;
  WriteAll(dir / "b/tool", "");
  std::string found;
  EXPECT_TRUE(TPathUtils::SearchPath((dir / "a") + ":" + (dir / "b"), "tool", found));
  EXPECT_EQ(found, dir / "b/tool");
  EXPECT_FALSE(TPathUtils::SearchPath(dir / "a", "tool", found));
  EXPECT_TRUE(TPathUtils::SearchPath("", "sh", found));
  // The same empty file was found above in a list of folders; with no list it must be a program.
  EXPECT_FALSE(TPathUtils::SearchPath("", dir / "b/tool", found)) << "not a program";
}

TEST(Path, FoldersFollowTheEnvironment) {
  TTempDir dir;
  // The environment belongs to the whole process, so the old value is put back for the tests that
  // follow.
  std::string old = Environment::Get("TMPDIR");
  Environment::Set("TMPDIR", dir / "new/");
  EXPECT_EQ(TPathUtils::GetTemporaryPath(), dir / "new");
  EXPECT_TRUE(fs::is_directory(dir / "new"));
  WriteAll(dir / "file", "");
  // A plain file stands where the folder should be, so none can be made.
  Environment::Set("TMPDIR", dir / "file");
  EXPECT_THROW(TPathUtils::GetTemporaryPath(), Exception);
  Environment::Set("TMPDIR", old);
  Environment::Set("XDG_CONFIG_HOME", dir / "config");
  EXPECT_EQ(TPathUtils::GetUserAppDataFolder(), dir / "config");
  Environment::Remove("XDG_CONFIG_HOME");
}

}  // namespace
}  // namespace Brantex
