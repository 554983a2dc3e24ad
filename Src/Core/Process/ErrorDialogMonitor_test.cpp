#include "Core/Process/ErrorDialogMonitor.h"

#include "Core/Process/DialogFinder.h"
#include "Platform/Process.h"

namespace Brantex {
namespace {

using namespace std::chrono_literals;

struct TScreen {
  const bool Obeys = true;       // the dialog closes when it is asked to
  const int Every = 1;           // shown at every so many looks
  const bool IsOfChild = false;  // what the shell runs shows it
  std::atomic<int> Looks = 0;
  std::atomic<bool> Closed = false;
};

bool IsSleep(int processID) { return ReadAll("/proc/" + std::to_string(processID) + "/comm") == "sleep\n"; }

struct TFakeFinder : IDialogFinder {
  std::optional<TWindow> FindMain(int) override { return {}; }
  explicit TFakeFinder(std::shared_ptr<TScreen> screen) : Screen(std::move(screen)) {}
  std::optional<TWindow> Find(int processID) override {
    if (Screen->IsOfChild && !IsSleep(processID)) return {};
    return ++Screen->Looks % Screen->Every == 0 && !Screen->Closed ? std::optional<TWindow>(7) : std::nullopt;
  }
  bool IsDialog(TWindow) override { return !Screen->Closed; }
  std::string ReadText(TWindow) override { return "Error\r\nDisk full\r\n"; }
  void AskToClose(TWindow) override { Screen->Closed = Screen->Obeys; }
  void AskToQuit(TWindow) override {}
  std::shared_ptr<TScreen> Screen;
};

struct TWatched {
  TWatched(const char* script, std::shared_ptr<TScreen> screen, std::chrono::milliseconds interval = 20ms)
      : Child({.Arguments = {"/bin/sh", "-c", script}}), Screen(std::move(screen)) {
    Monitor = CreateDialogMonitor(Child.Id(), std::make_unique<TFakeFinder>(Screen), interval);
  }
  ~TWatched() { Child.Kill(); }
  bool Becomes(const std::function<bool()>& condition) {
    for (int i = 0; i < 400 && !condition(); ++i) std::this_thread::sleep_for(5ms);
    return condition();
  }
  TChild Child;
  std::shared_ptr<TScreen> Screen;
  std::shared_ptr<IMwDialogMonitor> Monitor;
};

TEST(DialogMonitor, ClosesADialogThatStallsTheProgram) {
  TWatched watched("exec sleep 60", std::make_shared<TScreen>());
  EXPECT_TRUE(watched.Becomes([&] { return watched.Monitor->GetDialogState() == dsDialogClosed; }));
  EXPECT_EQ(watched.Monitor->GetDialogText(), "Error\r\nDisk full\r\n");
  EXPECT_GE(watched.Screen->Looks, 2);
  EXPECT_TRUE(watched.Monitor->GetActive());
  watched.Child.Kill();
  EXPECT_TRUE(watched.Becomes([&] { return !watched.Monitor->GetActive(); }));
}

TEST(DialogMonitor, EndsAProgramWhoseDialogStays) {
  TWatched watched("exec sleep 60", std::make_shared<TScreen>(false));
  EXPECT_TRUE(watched.Becomes([&] { return watched.Child.ExitCode().has_value(); }));
  EXPECT_EQ(watched.Monitor->GetDialogState(), dsDialogKilled);
}

TEST(DialogMonitor, SeesTheDialogOfWhatAShellRuns) {
  TWatched closed("sleep 60; true", std::make_shared<TScreen>(true, 1, true));
  TWatched stays("sleep 60; exit 7", std::make_shared<TScreen>(false, 1, true));
  EXPECT_TRUE(closed.Becomes([&] { return closed.Monitor->GetDialogState() == dsDialogClosed; }));
  EXPECT_TRUE(stays.Becomes([&] { return stays.Child.ExitCode().has_value(); }));
  EXPECT_EQ(stays.Child.ExitCode(), 7) << "only the program that shows it was ended";
}

TEST(DialogMonitor, LeavesOtherProgramsAlone) {
  TWatched busy("while :; do :; done", std::make_shared<TScreen>(), 100ms);
  TWatched passing("exec sleep 60", std::make_shared<TScreen>(true, 2));
  EXPECT_TRUE(passing.Becomes([&] { return passing.Screen->Looks > 15; }));
  EXPECT_EQ(passing.Monitor->GetDialogState(), dsNoDialog);
  EXPECT_EQ(busy.Monitor->GetDialogState(), dsNoDialog);
  EXPECT_FALSE(CreateDialogMonitor(-1, std::make_unique<TFakeFinder>(busy.Screen))->GetActive());
  EXPECT_FALSE(CreateDialogMonitor(busy.Child.Id(), nullptr)->GetActive());
}

}  // namespace
}  // namespace Brantex
