#include <sys/stat.h>

#include "PlugIns/FileAndMiscPackage/TestFilePackage.h"

namespace Brantex {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

struct TFileSetCopyMoveTest : TFilePackageTest {
  TFileSetCopyMoveTest() {
    WriteAll("src/a.txt", "a");
    WriteAll("src/sub/ü b.txt", "b");
    WriteAll("src/sub/c.log", "c");
  }
  // Defines the set of all texts below src, then copies or moves it.
  std::string Process(const std::string& options, const std::string& folder = "out") {
    const std::string log =
        Run("action.fileset.define filesetname=Set\n"
            "  fileset name=Set basedirectory=src\n"
            "    fileset.patternlist name=PATTERNLIST\n"
            "      fileset.pattern item=*.txt recurse=true\n"
            "tmwfilesetcopymoveaction filesetname=Set destinationfolder=" +
            folder + " " + options);
    return log.substr(log.find("Using FileSet: Set\n"));
  }
};

TEST_F(TFileSetCopyMoveTest, FilesKeepTheirFoldersOrAreLaidSideBySide) {
  EXPECT_THAT(Process(""), EndsWith("Finished Copying files in FileSet Set\nok"));
  EXPECT_EQ(Tree("out"), "a.txt=a sub/ sub/ü b.txt=b");
  EXPECT_THAT(Process("recreatehierarchy=false overwritemode=owOverwrite"), HasSubstr("? Overwriting destination file out/a.txt\n"));
  EXPECT_EQ(Tree("out"), "a.txt=a sub/ sub/ü b.txt=b ü b.txt=b");
  EXPECT_THAT(Process("move=true overwritemode=owOverwrite"), EndsWith("Finished Moving files in FileSet Set\nok"));
  EXPECT_EQ(Tree("src"), "sub/ sub/c.log=c");
}

// As all other copies of whole folders do.
TEST_F(TFileSetCopyMoveTest, AClosedFolderStaysClosedWhenItIsCopied) {
  using std::filesystem::perms;
  std::filesystem::permissions("src", perms::owner_all);
  std::filesystem::permissions("src/sub", perms::owner_all);
  EXPECT_THAT(Process(""), EndsWith("ok"));
  const std::pair<const char*, const char*> copies[] = {
      {"copied", "tcopyfilesaction filespec=src/* target=copied recurse=true force=true"},
      {"robo", "tmwrobocopycopyaction sourcedir=src destdir=robo"},
      {"robo empty", "tmwrobocopycopyaction sourcedir=src destdir=\"robo empty\" includeemptydirs=true"},
      {"x", "tmwxcopyaction source=src destination=x xcopymode=mdRecursive"},
      {"x empty", "tmwxcopyaction source=src destination=\"x empty\" xcopymode=mdDirStructure"},
  };
  for (const auto& [folder, action] : copies) EXPECT_THAT(Run(action), EndsWith("ok"));
  const mode_t mask = umask(0);
  umask(mask);
  for (const char* folder : {"out", "copied", "robo", "robo empty", "x", "x empty"}) {
    EXPECT_EQ(std::filesystem::status(folder + std::string("/sub")).permissions(), perms::owner_all) << folder;
    EXPECT_EQ(std::filesystem::status(folder).permissions(), perms(0777 & ~mask)) << folder;  // a new name: nobody said who may enter
  }
}

TEST_F(TFileSetCopyMoveTest, OnlyWhatLiesBelowTheBaseFolderKeepsItsFolders) {
  for (const char* file : {"dir/sub/a", "dir 2/b", "other/dir/c"}) WriteAll(file, "");
  EXPECT_THAT(LogWithFileSet("tmwfilesetcopymoveaction filesetname=Set destinationfolder=out", {"dir/sub/a", "dir 2/b", "other/dir/c"}),
              HasSubstr("? WARNING : File dir 2/b not contained within FileSet base directory."));
  EXPECT_EQ(Tree("out"), "b= c= sub/ sub/a=");
}

TEST_F(TFileSetCopyMoveTest, LinksToFoldersAreCopiedAndNothingOntoItself) {
  std::filesystem::create_directory_symlink("sub", "src/link.txt");
  EXPECT_THAT(Process(""), EndsWith("\nok"));
  EXPECT_EQ(Tree("out"), "a.txt=a link.txt->sub sub/ sub/ü b.txt=b");
  EXPECT_THAT(Process("overwritemode=owOverwrite", "src"), EndsWith("Received Source and destination are the same file\nfailed"));
  EXPECT_EQ(ReadAll("src/a.txt"), "a");
}

TEST_F(TFileSetCopyMoveTest, OfTwoFilesWithOneNameTheSecondStays) {
  WriteAll("src/anna/bill.txt", "anna");
  WriteAll("src/bert/bill.txt", "bert");
  EXPECT_THAT(Process("recreatehierarchy=false move=true overwritemode=owOverwrite"),
              testing::AllOf(HasSubstr("src/bert/bill.txt stays where it is, since src/anna/bill.txt has the same name in out/"),
                             EndsWith("failed")));
  EXPECT_EQ(Tree("out"), "a.txt=a bill.txt=anna ü b.txt=b");
  EXPECT_EQ(ReadAll("src/bert/bill.txt"), "bert");
}

// Those that lie there already stay as they are, whatever the order.
TEST_F(TFileSetCopyMoveTest, FilesAreGatheredIntoAFolderAboveThem) {
  WriteAll("src/in/a.txt", "in");
  WriteAll("src/in/1/a.txt", "1");
  WriteAll("src/in/2/c.txt", "2");
  std::filesystem::remove("src/a.txt");
  EXPECT_THAT(
      Process("recreatehierarchy=false move=true overwritemode=owOverwrite", "src/in"),
      testing::AllOf(HasSubstr("src/in/1/a.txt stays where it is, since src/in/a.txt has the same name in src/in/"), EndsWith("failed")));
  EXPECT_EQ(Tree("src/in"), "1/ 1/a.txt=1 2/ a.txt=in c.txt=2 ü b.txt=b");
}

TEST_F(TFileSetCopyMoveTest, AFileThatCantBeReadKeepsNoOthersOut) {
  WriteAll("src/aa.txt", "secret");
  chmod("src/aa.txt", 0);
  chmod(".", 0777);
  const bool isRoot = geteuid() == 0;
  ASSERT_TRUE(!isRoot || seteuid(65534) == 0);  // root may read all
  TFinally restoring([&] { EXPECT_TRUE(!isRoot || seteuid(0) == 0); });
  EXPECT_THAT(Process(""), testing::AllOf(HasSubstr("! Unable to copy src/aa.txt : Permission denied"), EndsWith("failed")));
  EXPECT_EQ(Tree("out"), "a.txt=a sub/ sub/ü b.txt=b");
}

TEST_F(TFileSetCopyMoveTest, AnArchiveInItsOwnFolderTakesNotItselfIn) {
  for (int night = 0; night < 3; ++night) EXPECT_THAT(Process("overwritemode=owOverwrite", "src/archive"), EndsWith("ok"));
  EXPECT_EQ(Tree("src/archive"), "a.txt=a sub/ sub/ü b.txt=b");
}

TEST_F(TFileSetCopyMoveTest, ExistingFilesFailAreSkippedOrReplaced) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"owFail", "! Error : Destination file out/a.txt already exists.\nfailed", "old!"},
      {"owOverwrite", "! Error : Destination file out/a.txt is read only.\nfailed", "old!"},
      {"owIgnore", "ok", "old!"},
      {"owReadOnly", "ok", "a"},
  };
  for (const auto& [mode, end, content] : cases) {
    std::filesystem::remove_all("out");
    WriteAll("out/a.txt", "old");
    std::filesystem::permissions("out/a.txt", std::filesystem::perms(0444));
    EXPECT_THAT(Process(std::string("overwritemode=") + mode), EndsWith(end));
    EXPECT_THAT(Tree("out"), testing::StartsWith(std::string("a.txt=") + content)) << mode;
  }
}

}  // namespace
}  // namespace Brantex
