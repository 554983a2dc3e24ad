#include "Platform/Files.h"

#include <grp.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "Platform/Encoding.h"
#include "Platform/StopScope.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

// Looks on while a file is written to the disk.
static void (*onSync)(int file) = nullptr;
extern "C" int fdatasync(int file) {
  if (onSync) onSync(file);
  return int(syscall(SYS_fdatasync, file));
}

// Disks whose rename can't refuse to replace a file, some of which know no links either.
static bool canRefuse = true, hasLinks = true;
extern "C" int renameat2(int from, const char* name, int to, const char* newName, unsigned flags) noexcept {
  if (flags && !canRefuse) return errno = EINVAL, -1;
  return int(syscall(SYS_renameat2, from, name, to, newName, flags));
}
extern "C" int link(const char* from, const char* to) noexcept {
  if (!hasLinks) return errno = EPERM, -1;
  return int(syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
}

namespace Brantex {
namespace {

namespace fs = std::filesystem;

unsigned Mode(const std::string& path) { return unsigned(fs::status(path).permissions()) & 0777; }

TEST(Files, ReplaceKeepsModeAndLink) {
  TTempDir dir;
  WriteAll(dir / "real/file", "old");
  fs::permissions(dir / "real/file", fs::perms(0640));
  fs::create_symlink("real/file", dir / "link");
  ReplaceFile(dir / "link", "new");
  EXPECT_TRUE(fs::is_symlink(dir / "link"));
  EXPECT_EQ(ReadFile(dir / "real/file"), "new");
  EXPECT_EQ(Mode(dir / "real/file"), 0640u);
  EXPECT_EQ(std::distance(fs::directory_iterator(dir / "real"), {}), 1);

  fs::create_symlink("later", dir / "dangling");
  ReplaceFile(dir / "dangling", "x", 0600);
  EXPECT_EQ(Mode(dir / "later"), 0600u);
  ReplaceFile("/dev/null", "x");
  EXPECT_TRUE(fs::is_character_file("/dev/null"));
}

TEST(Files, WhoMayReadAFileStillMayWhenItIsReplaced) {
  if (geteuid() != 0) GTEST_SKIP() << "needs root";
  TTempDir dir;
  fs::permissions(dir.Path, fs::perms(0777));
  const auto groupOf = [&] {
    struct stat info {};
    stat((dir / "file").c_str(), &info);
    return info.st_gid;
  };
  for (const gid_t group : {gid_t(50), gid_t(60)}) {  // a group of the user's, and another one
    WriteAll(dir / "file", "old");
    ASSERT_EQ(chown((dir / "file").c_str(), 65534, group), 0);
    fs::permissions(dir / "file", fs::perms(0660));
    const gid_t groups[] = {50};
    ASSERT_TRUE(setgroups(1, groups) == 0 && setegid(65534) == 0 && seteuid(65534) == 0);
    TFinally restoring([] { EXPECT_TRUE(seteuid(0) == 0 && setegid(0) == 0 && setgroups(0, nullptr) == 0); });
    ReplaceFile(dir / "file", "new");
    EXPECT_EQ(ReadFile(dir / "file"), "new");
    EXPECT_EQ(groupOf(), group);
  }
  // Rights of the user 1: rw-, of the group: none, as the kernel keeps them.
  const std::string rights(
      "\2\0\0\0\1\0\6\0\xFF\xFF\xFF\xFF\2\0\6\0\1\0\0\0\4\0\0\0\xFF\xFF\xFF\xFF\x10\0\6\0\xFF\xFF\xFF\xFF\x20\0\0\0\xFF\xFF\xFF\xFF", 44);
  if (setxattr((dir / "file").c_str(), "system.posix_acl_access", rights.data(), rights.size(), 0) != 0)
    GTEST_SKIP() << "no such rights here";
  ReplaceFile(dir / "file", "new");
  std::string kept(44, 0);
  EXPECT_EQ(getxattr((dir / "file").c_str(), "system.posix_acl_access", kept.data(), kept.size()), 44);
  EXPECT_EQ(kept, rights);
}

TEST(Files, SavedContentIsOnTheDiskBeforeItTakesThePlaceOfTheOld) {
  static TTempDir dir;
  static std::string seen;
  WriteAll(dir / "file", "old");
  onSync = [](int file) { seen += ReadAll("/proc/self/fd/" + std::to_string(file)) + " while there was " + ReadAll(dir / "file"); };
  TFinally leave([] { onSync = nullptr; });
  SaveFile(dir / "file", "new");
  EXPECT_EQ(seen, "new while there was old");
  EXPECT_EQ(ReadAll(dir / "file"), "new");
  SaveFile("/dev/null", "x");
}

TEST(Files, FailedReplaceLeavesTheOldFile) {
  TTempDir dir;
  fs::create_directories(dir / "folder");
  EXPECT_THROW(ReplaceFile(dir / "folder", "x"), EFCreateError);
  EXPECT_THROW(ReplaceFile(dir / "none/file", "x"), EFCreateError);
  EXPECT_THROW(ReadFile(dir / "none"), EFOpenError);
  EXPECT_THROW(ReadFile(dir / "folder"), EFOpenError);
  // A write that runs out of room: the limit stands for a full disk.
  WriteAll(dir / "file", "old");
  signal(SIGXFSZ, SIG_IGN);
  rlimit old{}, small{};
  getrlimit(RLIMIT_FSIZE, &old);
  small = old, small.rlim_cur = 1000;
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_THROW(ReplaceFile(dir / "file", std::string(5000, 'x')), EFCreateError);
  setrlimit(RLIMIT_FSIZE, &old);
  EXPECT_EQ(ReadFile(dir / "file"), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(dir.Path), {}), 2) << "a temporary file was left";
}

TEST(Files, OfTwoThatWantOneNameOneGetsItOnAllDisks) {
  constexpr int kNames = 300;
  TFinally back([] { canRefuse = hasLinks = true; });
  for (const auto& [refuses, links] : {std::pair(true, true), {false, true}, {false, false}}) {
    canRefuse = refuses, hasLinks = links;
    TTempDir dir;
    const auto rename = [&](const std::string& mine, int i, const char* name) {
      try {
        RenameFile(dir / (mine + std::to_string(i)), dir / (name + std::to_string(i)), false);
      } catch (const EOSError& e) {
        EXPECT_EQ(e.Code, EEXIST);
      }
    };
    for (int i = 0; i < kNames; ++i) {
      for (const char* mine : {"a", "b"}) WriteAll(dir / (mine + std::to_string(i)), mine);
    }
    std::atomic<int> ready = 0;  // the two begin each name together
    const auto renameAll = [&](const std::string& mine) {
      for (int i = 0; i < kNames; ++i) {
        for (++ready; ready < 2 * (i + 1);) std::this_thread::yield();
        rename(mine, i, "name");
      }
    };
    std::thread other(renameAll, "a");
    renameAll("b");
    other.join();
    EXPECT_EQ(std::distance(fs::directory_iterator(dir.Path), {}), 2 * kNames) << refuses << links;
    fs::create_directories(dir / "folder0/below");
    fs::create_directories(dir / "taken0");
    rename("folder", 0, "taken");
    EXPECT_TRUE(fs::exists(dir / "folder0/below")) << "a folder keeps its name, too";
    rename("folder", 0, "free");
    EXPECT_TRUE(fs::exists(dir / "free0/below") && !fs::exists(dir / "folder0"));
  }
}

TEST(Files, AFileInAFolderThatTakesNoneIsWrittenOver) {
  TTempDir dir;
  WriteAll(dir / "folder/file", "old");
  fs::permissions(dir / "folder/file", fs::perms(0666));
  fs::permissions(dir / "folder", fs::perms(0555));
  fs::permissions(dir.Path, fs::perms(0755));
  const bool isRoot = geteuid() == 0;
  ASSERT_TRUE(!isRoot || seteuid(65534) == 0);  // root may write everywhere
  TFinally restoring([&] {
    EXPECT_TRUE(!isRoot || seteuid(0) == 0);
    fs::permissions(dir / "folder", fs::perms(0755));
  });
  ReplaceFile(dir / "folder/file", "new");
  EXPECT_EQ(ReadFile(dir / "folder/file"), "new");
  EXPECT_THROW(ReplaceFile(dir / "folder/other", "x"), EFCreateError);

  TFileReplacement big(dir / "folder/file");
  big.Write(std::string(5000, 'x'));
  signal(SIGXFSZ, SIG_IGN);
  rlimit old{}, small{};
  getrlimit(RLIMIT_FSIZE, &old);
  small = old, small.rlim_cur = 1000;
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_THROW(big.Finish(), EFCreateError);
  setrlimit(RLIMIT_FSIZE, &old);
  EXPECT_EQ(ReadFile(dir / "folder/file"), "new");
}

TEST(Files, WhatAKilledProcessLeftHalfWrittenGoesWithTheNextWrite) {
  TTempDir dir;
  const pid_t child = fork();
  if (child == 0) {
    TFileReplacement file(dir / "file");
    file.Write("half");
    const std::string folder = UnfinishedNameFor(dir / "folder");  // which is moved to another disk
    fs::create_directories(folder + "/below");
    WriteAll(folder + "/below/file", "half");
    _exit(0);
  }
  siginfo_t ended{};
  waitid(P_PID, child, &ended, WEXITED | WNOWAIT);  // in some containers nobody ever takes it away
  auto names = [&] {
    std::vector<std::string> all;
    for (const auto& entry : fs::directory_iterator(dir.Path)) all.push_back(entry.path().filename());
    return all;
  };
  ASSERT_EQ(names().size(), 2u);
  EXPECT_TRUE(IsUnfinishedFile(names()[0]) && IsUnfinishedFile(names()[1]));
  TFileReplacement other(dir / "other");
  EXPECT_EQ(names().size(), 1u);  // that of this process
  ReplaceFile(dir / "file", "whole");
  EXPECT_EQ(names().size(), 2u);
  waitpid(child, nullptr, 0);
}

// A folder where everybody may make files, as /tmp is. Only root can make another user's files in it.
struct FilesOfOthers : testing::Test {
  FilesOfOthers() { fs::permissions(dir.Path, fs::perms(01777)); }
  void SetUp() override {
    if (geteuid() != 0) GTEST_SKIP() << "needs root";
  }
  std::string Refusal(const std::string& name) {
    try {
      ReplaceFile(dir / name, "report");
      return "written";
    } catch (const EFCreateError& e) {
      return e.Message();
    }
  }
  TTempDir dir;
};

TEST_F(FilesOfOthers, ChooseNothingThatIsWrittenWhereEverybodyMayMakeFiles) {
  WriteAll(dir / "system/passwd", "precious");
  fs::create_symlink(dir / "system/passwd", dir / "link");
  fs::create_symlink(dir / "system/new", dir / "nowhere");
  WriteAll(dir / "file", "theirs");
  for (const char* name : {"link", "nowhere", "file"}) {
    ASSERT_EQ(lchown((dir / name).c_str(), 65534, 65534), 0);
    EXPECT_NE(Refusal(name).find("belongs to another user"), std::string::npos) << name;
  }
  fs::create_symlink(dir / "link", dir / "own");  // leads to theirs
  EXPECT_NE(Refusal("own").find(dir / "link"), std::string::npos) << Refusal("own");
  EXPECT_EQ(ReadAll(dir / "system/passwd"), "precious");
  EXPECT_FALSE(fs::exists(dir / "system/new"));

  fs::permissions(dir.Path, fs::perms(0755));  // who may write here is known
  EXPECT_EQ(Refusal("link"), "written");
  EXPECT_EQ(Refusal("file"), "written");
  struct stat info {};
  EXPECT_EQ(stat((dir / "file").c_str(), &info) + int(info.st_uid), 65534) << "a file keeps its owner";
}

TEST_F(FilesOfOthers, WhatLiesBesideAFileIsItsOwners) {
  fs::permissions(dir.Path, fs::perms(0755));
  ASSERT_EQ(chown(dir.Path.c_str(), 65534, 65534), 0);
  WriteAll(dir / "project", "");
  ASSERT_EQ(chown((dir / "project").c_str(), 65534, 65534), 0);
  fs::permissions(dir / "project", fs::perms(0440));
  SaveFileLike(dir / "info", "x", dir / "project");
  EXPECT_TRUE(CreateNewFileLike(dir / "log", dir / "project"));
  for (const char* name : {"info", "log"}) {
    struct stat info {};
    ASSERT_EQ(stat((dir / name).c_str(), &info), 0);
    EXPECT_EQ(info.st_uid, 65534u) << name;
    EXPECT_EQ(Mode(dir / name), 0640u) << name;
  }
  fs::permissions(dir / "info", fs::perms(0440));  // as earlier versions made it
  AsOwnerOf(dir / "project", [&] { ForceDirectories(dir / "reports/new"); });
  struct stat folder {};
  ASSERT_EQ(stat((dir / "reports").c_str(), &folder), 0);
  EXPECT_EQ(folder.st_uid, 65534u);
  SaveFileLike(dir / "info", "again", dir / "project");
  EXPECT_EQ(ReadAll(dir / "info"), "again");
}

TEST_F(FilesOfOthers, GiveNoFolderOfOursTheNameOfAnUnfinishedOne) {
  const pid_t gone = fork();
  if (gone == 0) _exit(0);
  waitpid(gone, nullptr, 0);
  const std::string own = "-" + std::to_string(getpid()) + "-";
  for (const auto& [folder, owner, isDeleted] : {std::tuple("ours", 0, true), {"theirs", 65534, false}}) {
    const std::string left = Text::Replace(UnfinishedNameFor(dir / folder + "/x"), own, "-" + std::to_string(gone) + "-");
    WriteAll(left + "/file", "precious");
    ASSERT_EQ(chown((dir / folder).c_str(), uid_t(owner), 0), 0);
    ReplaceFile(dir / folder + "/report", "x");
    EXPECT_NE(fs::exists(left), isDeleted) << folder;
  }
}

TEST_F(FilesOfOthers, CountBesideAProjectOnlyWhenTheyAreItsOwners) {
  WriteAll(dir / "project", "");
  ASSERT_EQ(chown((dir / "project").c_str(), 1234, 1234), 0);
  for (const auto& [owner, isPlanted] : {std::pair(0, false), {1234, false}, {65534, true}}) {
    WriteAll(dir / "info", "");
    ASSERT_EQ(chown((dir / "info").c_str(), uid_t(owner), 0), 0);
    EXPECT_EQ(IsPlanted(dir / "info", dir / "project"), isPlanted) << owner;
  }
  fs::permissions(dir.Path, fs::perms(0755));
  EXPECT_FALSE(IsPlanted(dir / "info", dir / "project")) << "who may write here is known";
}

TEST_F(FilesOfOthers, TellWhoElseMayPutAProgramThere) {
  struct {
    const char* what;
    unsigned folderMode, owner;
    bool isOpen;
  } const cases[] = {{"our own folder", 0755, 0, false},
                     {"a folder of uploads", 0755, 65534, true},
                     {"a folder for a group", 0775, 0, true},
                     {"a folder for all", 0777, 0, true}};
  WriteAll(dir / "project/p", "");
  for (const auto& c : cases) {
    WriteAll(dir / "folder/date", "");
    ASSERT_EQ(chown((dir / "folder").c_str(), c.owner, 100), 0);
    fs::permissions(dir / "folder", fs::perms(c.folderMode));
    EXPECT_EQ(IsOpenToMore(dir / "folder/date", dir / "project/p"), c.isOpen) << c.what;
    EXPECT_FALSE(IsOpenToMore(dir / "folder/date", dir / "folder/date")) << c.what;
  }
}

TEST(Files, NobodyIsWaitedForAtAPipe) {
  TTempDir dir;
  ASSERT_EQ(mkfifo((dir / "pipe").c_str(), 0600), 0);
  EXPECT_EQ(ReadFile(dir / "pipe"), "");
  EXPECT_THROW(ReplaceFile(dir / "pipe", "x"), EFCreateError);
  EXPECT_TRUE(fs::is_fifo(dir / "pipe"));
}

TEST(Files, AStopEndsTheReadingOfWhatHasNoEnd) {
  TTempDir dir;
  ASSERT_EQ(mkfifo((dir / "pipe").c_str(), 0600), 0);
  const int silent = open((dir / "pipe").c_str(), O_RDWR | O_CLOEXEC);
  TFinally closing([&] { close(silent); });
  for (const std::string& file : {std::string("/dev/zero"), dir / "pipe"}) {
    std::stop_source stop;
    const TStopScope scope(stop.get_token());
    const std::jthread stopping([&] { std::this_thread::sleep_for(std::chrono::milliseconds(20)), stop.request_stop(); });
    EXPECT_THROW(ReadFile(file), EFOpenError) << file;
  }
}

TEST(Files, HalfOfAFileThatIsWrittenAnewIsNotTheWhole) {
  TTempDir dir;
  for (const uintmax_t size : {10, 2'000'000}) {  // a log that grows is read as far as it goes
    WriteAll(dir / "file", std::string(1'000'000, 'x'));
    const auto read = [&] { ReadBlocks(dir / "file", {}, [&](std::string_view) { fs::resize_file(dir / "file", size); }); };
    if (size == 10) EXPECT_THROW(read(), EFOpenError);
    else EXPECT_NO_THROW(read());
  }
}

TEST(Encoding, TellsWhatAFileIsWrittenIn) {
  // clang-format off
  struct { std::string bytes; TEncoding encoding; bool mark; const char* text; } cases[] = {
      {"plain", TEncoding::ASCII, false, "plain"},
      {"\xC3\xA4", TEncoding::UTF8, false, "\u00e4"},
      {"\xEF\xBB\xBFx", TEncoding::UTF8, true, "x"},
      {"caf\xE9 \x80\x81", TEncoding::ANSI, false, "caf\u00e9 \u20ac\u0081"},
      {std::string("\xFF\xFE\xE4\0", 4), TEncoding::UTF16, true, "\u00e4"},
      {std::string("\xFE\xFF\0\xE4", 4), TEncoding::UTF16BE, true, "\u00e4"},
  };
  // clang-format on
  for (auto& c : cases) {
    std::optional<TEncoding> encoding;
    bool mark = !c.mark;
    EXPECT_EQ(DecodeText(c.bytes, encoding, &mark), c.text);
    EXPECT_EQ(encoding->CodePage, c.encoding.CodePage) << c.text;
    EXPECT_EQ(mark, c.mark) << c.text;
    EXPECT_EQ(std::string(mark ? encoding->Preamble() : "") + encoding->Encode(c.text), c.bytes) << c.text;
  }
}

TEST(Encoding, SubstitutesWhatACodePageLacks) {
  EXPECT_EQ(TEncoding{850}.Encode("\u00e4\u20acz"), "\x84?z");
  EXPECT_EQ(TEncoding{850}.Decode("\x84"), "\u00e4");
  EXPECT_EQ(TEncoding::ANSI.Encode("\u4e2d\u20ac\u0416"), "?\x80?");
  std::string bytes;
  for (int byte = 0; byte < 256; ++byte) bytes += char(byte);
  EXPECT_EQ(TEncoding::ANSI.Encode(TEncoding::ANSI.Decode(bytes)), bytes);
  EXPECT_EQ(TEncoding{932}.Decode("\x82\xA0\x82"), "\u3042\ufffd");
  EXPECT_EQ(TEncoding::ASCII.Encode("\u00e4"), "\u00e4") << "text must not be lost";
  const std::string many(10000, 'a');
  EXPECT_EQ(TEncoding{437}.Encode(many + "\u00e9"), many + "\x82");
  EXPECT_THROW(TEncoding{99999}.Encode("x"), EConvertError);
}

}  // namespace
}  // namespace Brantex
