#include "Core/Utils/IniFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "Core/Utils/FileMutex.h"
#include "Platform/Environment.h"
#include "Platform/Files.h"
#include "Platform/StopScope.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

using testing::ElementsAre;

class IniFile : public testing::Test {
 protected:
  void SetUp() override { Environment::Set("CORVANE_LOCKS", Dir / "locks"); }
  void TearDown() override { Environment::Remove("CORVANE_LOCKS"); }
  TTempDir Dir;
};

TEST_F(IniFile, ReadsSectionsAndValues) {
  WriteAll(
      Dir / "a.ini",
      "x=0\r\n; note\r\n[One]\r\nName = \"a b\" \r\nbare\r\n;y=1\r\nurl=a=b\r\nBare=2\r\n\r\n[ two ] ; second\r\nk='\r\n[k]=v\r\n[one]\r\nlost=1\r\n");
  TBrantexIniFile ini(Dir / "a.ini");
  EXPECT_THAT(ini.ReadSections(), ElementsAre("One", "two", "one"));
  EXPECT_THAT(ini.ReadSection("ONE"), ElementsAre("Name", "bare", "url", "Bare"));
  EXPECT_THAT(ini.ReadSectionValues("one"), ElementsAre("Name=a b", "bare=", "url=a=b", "Bare=2"));
  EXPECT_EQ(ini.ReadString("two", "K", "?"), "'");
  EXPECT_EQ(ini.ReadString("two", "[k]", "?"), "v");
  EXPECT_EQ(ini.ReadString("two", "none", "\"a b\" -v \"c\""), "\"a b\" -v \"c\"");
  EXPECT_TRUE(TBrantexIniFile(Dir / "none.ini").ReadSections().empty());
}

TEST_F(IniFile, QuotesAreTakenOffOnlyWhereTheyHoldTheWholeValue) {
  TBrantexIniFile ini(Dir / "a.ini");
  const std::vector<std::string> values = {"\"/opt/a b\" -x \"c\"", " say \"hi\" now ", "\"a\"", "'", "", " ", "a \"b\""};
  TIniText::TValues entries;
  for (size_t i = 0; i < values.size(); ++i) entries.emplace_back(std::to_string(i), QuotedForIni(values[i]));
  ini.WriteStrings("s", entries);
  for (size_t i = 0; i < values.size(); ++i) EXPECT_EQ(ini.ReadString("s", std::to_string(i), "?"), values[i]);
  EXPECT_THAT(ReadAll(Dir / "a.ini"), testing::HasSubstr("\n0=\"/opt/a b\" -x \"c\"\n"));
}

TEST_F(IniFile, ManyValuesKeepTheirPlacesAndTheRestOfTheSection) {
  WriteAll(Dir / "a.ini", "[s]\nb = 1\n; note\nother=x\n\n[t]\nb=2");
  TBrantexIniFile(Dir / "a.ini").WriteStrings("S", {{"c", "3"}, {"B", "4"}, {"C", "5"}});
  EXPECT_EQ(ReadAll(Dir / "a.ini"), "[s]\nb = 4\n; note\nother=x\nC=5\n\n[t]\nb=2");
}

TEST_F(IniFile, WritesLeaveTheRestAlone) {
  WriteAll(Dir / "a.ini", "; head\r\n[one]\r\na=1\r\n\r\n[two]\r\nb=caf\xE9");
  TBrantexIniFile ini(Dir / "a.ini");
  TBrantexIniFile(Dir / "a.ini").WriteString("one", "other", "2");
  ini.WriteString("ONE", "A", "3");
  ini.WriteString("new", "n", "\u00e9");
  EXPECT_EQ(ReadAll(Dir / "a.ini"), "; head\r\n[one]\r\na=3\r\nother=2\r\n\r\n[two]\r\nb=caf\xE9\r\n\r\n[new]\r\nn=\xE9\r\n");
  std::filesystem::last_write_time(Dir / "a.ini", {});
  ini.WriteString("one", "a", "3");
  EXPECT_EQ(std::filesystem::last_write_time(Dir / "a.ini"), std::filesystem::file_time_type());
  ini.DeleteKey("one", "other");
  ini.EraseSection("two");
  EXPECT_EQ(ReadAll(Dir / "a.ini"), "; head\r\n[one]\r\na=3\r\n\r\n[new]\r\nn=\xE9\r\n");
  TBrantexIniFile(Dir / "b.ini").WriteString("s", "k", "v");
  EXPECT_EQ(ReadAll(Dir / "b.ini"), "[s]\nk=v\n");
}

TEST_F(IniFile, TheCommentAboveASectionStaysWhenTheOneBeforeItGoes) {
  WriteAll(Dir / "a.ini", "[one]\n; of one\na=1\n\n; of two,\n# in two lines\n[two]\nb=2\n; of two");
  TBrantexIniFile ini(Dir / "a.ini");
  ini.EraseSection("one");
  EXPECT_EQ(ReadAll(Dir / "a.ini"), "; of two,\n# in two lines\n[two]\nb=2\n; of two");
  ini.EraseSection("two");
  EXPECT_EQ(ReadAll(Dir / "a.ini"), "; of two,\n# in two lines\n");
}

TEST_F(IniFile, NoValueCanAddLines) {
  TIniText text;
  EXPECT_THROW(text.Write("s", "k", "v\n[t]\nk=v"), Exception);
  EXPECT_THROW(text.Write("s", "k=x", "v"), Exception);
  EXPECT_THROW(text.Write("s]\r\nx", "k", "v"), Exception);
  EXPECT_EQ(text.GetText(), "");
}

TEST_F(IniFile, MutexKeepsOthersOutUntilReleased) {
  TFileMutex first(Dir / "f");
  TFileMutex second;
  second.TimeOut = 30;
  try {
    second.Acquire(Dir / "f");
    FAIL();
  } catch (const Exception& e) {
    EXPECT_EQ(e.Message(), "Timed out waiting 30ms for lock on file " + (Dir / "f"));
  }
  std::stop_source stop;
  stop.request_stop();
  {
    const TStopScope scope(stop.get_token());
    EXPECT_THROW(TFileMutex(Dir / "f", 60000), EStopped);
  }
  second.Acquire(Dir / "F");
  first.Release();
  second.Acquire((Dir / "") + ".\\f");
  EXPECT_THROW(TFileMutex(Dir / "f", 0), Exception);
  for (const auto& lock : std::filesystem::directory_iterator(Dir / "locks")) {  // which all users can list
    EXPECT_EQ(lock.path().filename().string().find(Dir.Path.filename().string()), std::string::npos) << lock.path();
  }
}

TEST_F(IniFile, WhoReadsWaitsOnlyWhereSomebodyMightWriteOverTheFile) {
  WriteAll(Dir / "f", "");
  std::filesystem::permissions(Dir / "f", std::filesystem::perms(0644));
  std::filesystem::permissions(Dir.Path, std::filesystem::perms(0755));
  const TFileMutex writer(Dir / "f");
  TFileMutex reader;
  reader.TimeOut = 0;
  EXPECT_NO_THROW(reader.Acquire(Dir / "f", TFileMutex::ToRead));
  std::filesystem::permissions(Dir / "f", std::filesystem::perms(0666));  // others can't put a new one into the folder
  EXPECT_THROW(reader.Acquire(Dir / "f", TFileMutex::ToRead), Exception);
}

// Anybody can compute the name of a lock, and lie in wait there.
TEST_F(IniFile, AMutexIsHeldUpByNobodyWhoMayNotWriteTheFile) {
  if (geteuid() != 0) GTEST_SKIP() << "needs root";
  WriteAll(Dir / "f", "");
  std::string lock;
  {
    const TFileMutex mutex(Dir / "f");
    lock = std::filesystem::directory_iterator(Dir / "locks")->path();
  }
  EXPECT_FALSE(std::filesystem::exists(lock)) << "a free lock stays behind";
  ASSERT_EQ(mkfifo(lock.c_str(), 0666), 0);
  EXPECT_NO_THROW(TFileMutex(Dir / "f", 0)) << "a pipe";
  WriteAll(lock, "");
  ASSERT_EQ(chown(lock.c_str(), 65534, 65534), 0);
  const TFileHandle theirs(open(lock.c_str(), O_RDONLY | O_CLOEXEC));
  ASSERT_EQ(flock(theirs.Get(), LOCK_EX), 0);
  EXPECT_NO_THROW(TFileMutex(Dir / "f", 0)) << "a held file";
  WriteAll(lock, "");
  std::filesystem::permissions(lock, std::filesystem::perms(0666));
  const TFileHandle shared(open(lock.c_str(), O_RDONLY | O_CLOEXEC));
  ASSERT_EQ(flock(shared.Get(), LOCK_EX), 0);
  EXPECT_NO_THROW(TFileMutex(Dir / "f", 0)) << "a lock for all of root's, linked here";

  // The user whose file it is can't remove another's: the file itself is locked then.
  ASSERT_EQ(chown((Dir / "f").c_str(), 1234, 1234), 0);
  std::filesystem::permissions(Dir.Path, std::filesystem::perms(0755));
  WriteAll(lock, "");
  ASSERT_EQ(chown(lock.c_str(), 65534, 65534), 0);
  ASSERT_EQ(seteuid(1234), 0);
  TFinally back([] { EXPECT_EQ(seteuid(0), 0); });
  const TFileMutex first(Dir / "f");
  EXPECT_THROW(TFileMutex(Dir / "f", 0), Exception);
}

TEST_F(IniFile, WithoutAFolderForLocksTheFileItselfIsLocked) {
  Environment::Set("CORVANE_LOCKS", "/proc/none");
  EXPECT_NO_THROW(TFileMutex(Dir / "f", 0)) << "there is nothing yet that could get lost";
  WriteAll(Dir / "f", "");
  TFileMutex first(Dir / "f");
  EXPECT_THROW(TFileMutex(Dir / "f", 0), Exception);
  std::jthread waiting([&] { EXPECT_NO_THROW(TFileMutex(Dir / "f", 5000)) << "the replaced file"; });
  ReplaceFile(Dir / "f", "new");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  first.Release();
}

TEST_F(IniFile, AForkedChildKeepsNoLock) {
  TFileMutex lock(Dir / "f");
  pid_t child = fork();
  if (child == 0) {
    pause();
    _exit(0);
  }
  lock.Release();
  EXPECT_NO_THROW(TFileMutex(Dir / "f", 0));
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
}

TEST_F(IniFile, ManyWritersLoseNothing) {
  std::vector<std::jthread> writers;
  for (int writer = 0; writer < 4; ++writer) {
    writers.emplace_back([&, writer] {
      TBrantexIniFile ini(Dir / "a.ini");
      for (int i = 0; i < 25; ++i) ini.WriteString("s", std::to_string(writer) + "-" + std::to_string(i), "x");
    });
  }
  writers.clear();
  EXPECT_EQ(TBrantexIniFile(Dir / "a.ini").ReadSection("s").size(), 100u);
}

}  // namespace
}  // namespace Brantex
