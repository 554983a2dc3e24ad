#include "Core/Utils/ManyCopies.h"

#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "Core/Actions/TestActions.h"

namespace Brantex {
namespace {

using namespace FileOps;

struct TManyCopiesTest : TActionTest {
  static std::vector<std::string> Names(int from, int to) {
    std::vector<std::string> names;
    for (int i = from; i < to; ++i) names.push_back(std::to_string(i));
    return names;
  }
  static std::shared_ptr<const TCopyFolders> To(const std::string& target) {
    return std::make_shared<TCopyFolders>(TCopyFolders::TEnd{"from/", {}}, TCopyFolders::TEnd{target, {}}, false);
  }
  // Also those that have no name of their own yet.
  static size_t Count(const std::string& folder) { return Find(folder + "*", AllToDelete).size(); }
};

TEST_F(TManyCopiesTest, FilesAppearInTheirTurnAndNoOthersDo) {
  constexpr int kFiles = 500;
  for (const std::string& name : Names(0, kFiles)) WriteAll("from/" + name, "content of " + name);
  std::filesystem::create_directory("to");
  {
    TManyCopies copies;
    const auto folders = To("to/");
    copies.Expect(folders, Names(0, kFiles));
    for (int i = 0; i < kFiles - 100; ++i) {
      if (i % 7 == 0) continue;  // passed over
      const std::string name = std::to_string(i);
      EXPECT_FALSE(Exists("to/" + name));
      EXPECT_TRUE(copies.CopyNew(folders->SourceOf(name), "to/" + name, {}));
      EXPECT_EQ(ReadAll("to/" + name), "content of " + name);
    }
  }
  EXPECT_EQ(Count("to/"), size_t(kFiles - 100) * 6 / 7);
}

TEST_F(TManyCopiesTest, OnlyNewFilesAreTakenAndOnesThatAppearMeanwhileStay) {
  for (const std::string& name : Names(0, 20)) WriteAll("from/" + name, name);
  WriteAll("to/5", "old");
  chmod("from/6", 0640);
  TManyCopies copies;
  auto folders = To("to/");
  copies.Expect(folders, Names(0, 25));
  for (const std::string& name : Names(0, 25)) {
    const bool isNew = name != "5" && std::stoi(name) < 20;
    EXPECT_EQ(copies.CopyNew(folders->SourceOf(name), "to/" + name, {.Replace = true}), isNew) << name;
  }
  EXPECT_EQ(ReadAll("to/5"), "old");
  EXPECT_EQ(std::filesystem::status("to/6").permissions(), std::filesystem::perms(0640));
  std::filesystem::remove_all("to");
  std::filesystem::create_directory("to");
  folders = To("to/");
  copies.Expect(folders, {"1", "2", "3"});
  EXPECT_TRUE(copies.CopyNew(folders->SourceOf("1"), "to/1", {}));
  std::filesystem::remove_all("to");  // by somebody else, who makes it again
  WriteAll("to/2", "new");
  EXPECT_FALSE(copies.CopyNew(folders->SourceOf("2"), "to/2", {}));
  EXPECT_FALSE(copies.CopyNew(folders->SourceOf("3"), "to/3", {}));  // what was written of it has gone
  EXPECT_EQ(Tree("to"), "2=new");
}

TEST_F(TManyCopiesTest, AKilledCopyLeavesNoHalfFile) {
  constexpr int kFiles = 2000;
  const std::string content(20000, 'x');
  for (const std::string& name : Names(0, kFiles)) WriteAll("from/" + name, content);
  for (int round = 0; round < 10; ++round) {
    const std::string target = "to" + std::to_string(round) + "/";
    std::filesystem::create_directory(target);
    const pid_t copier = fork();
    if (copier == 0) {
      TManyCopies copies;
      const auto folders = To(target);
      if (round % 2) copies.Expect(folders, Names(0, kFiles));
      for (const std::string& name : Names(0, kFiles)) {
        if (!copies.CopyNew(folders->SourceOf(name), target + name, {})) Copy("from/" + name, target + name, {});
      }
      _exit(0);
    }
    for (int i = 0; i < 10000 && Find(target + "*", OnlyFiles).empty(); ++i) usleep(100);
    usleep(round * 300);
    kill(copier, SIGKILL);
    waitpid(copier, nullptr, 0);
    const std::vector<TEntry> copied = Find(target + "*", OnlyFiles);
    EXPECT_FALSE(copied.empty());
    for (const TEntry& entry : copied) {
      EXPECT_EQ(SizeOf(entry.Path), int64_t(content.size())) << entry.Path;
      EXPECT_EQ(LastWriteTime(entry.Path), LastWriteTime("from/" + entry.Name)) << entry.Path;
    }
  }
}

}  // namespace
}  // namespace Brantex
