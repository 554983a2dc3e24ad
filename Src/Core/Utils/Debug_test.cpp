#include "Core/Utils/Debug.h"

#include "Core/Diagnostics.h"

namespace Brantex {
namespace {

TEST(Debug, StopWatchesAddUp) {
  auto run = [](TAccumilativeStopWatch& watch) {
    for (int i = 0; i < 2; ++i) {
      watch.Start();
      std::this_thread::sleep_for(std::chrono::milliseconds(6));
      watch.Stop();
    }
    return watch.GetAccumilativeElapsedMilliseconds();
  };
  TAccumilativeStopWatch watch;
  EXPECT_GE(run(watch), 12);
  watch.Reset();
  EXPECT_EQ(watch.GetAccumilativeElapsedMilliseconds(), 0);
  EXPECT_EQ(run(GetAccumilativeTimer("any")), 0);
}

TEST(Debug, ALoggerCanBePutInPlace) {
  struct TLogger : ILogger {
    using ILogger::Log;
    void Log(int level, std::string_view message) override { Text += std::to_string(level) + std::string(message); }
    std::string Text;
  };
  auto logger = std::make_shared<TLogger>();
  auto before = std::exchange(TDiagnostics::_Log, logger);
  TDiagnostics::_Log->Log(2, "%d%%", {5});
  TDiagnostics::_Log = before;
  TDiagnostics::_Log->Log(1, "lost");
  EXPECT_EQ(logger->Text, "25%");
}

}  // namespace
}  // namespace Brantex
