#pragma once
#include <chrono>
#include <string>
#include <string_view>

namespace Brantex {

// Adds up the time that a piece of code takes, over all its runs.
class TAccumilativeStopWatch {
 public:
  virtual ~TAccumilativeStopWatch() = default;
  virtual int64_t GetAccumilativeElapsedMilliseconds() const {
    return std::chrono::duration_cast<std::chrono::milliseconds>(FElapsed).count();
  }
  virtual void Start() { FStarted = std::chrono::steady_clock::now(); }
  virtual void Stop() { FElapsed += std::chrono::steady_clock::now() - FStarted; }
  virtual void Reset() { FElapsed = {}; }

 private:
  std::chrono::steady_clock::time_point FStarted;
  std::chrono::steady_clock::duration FElapsed{};
};

// Measures nothing and costs nothing.
class TDummyTAccumilativeStopWatch : public TAccumilativeStopWatch {
 public:
  int64_t GetAccumilativeElapsedMilliseconds() const override { return 0; }
  void Start() override {}
  void Stop() override {}
  void Reset() override {}
};

// The stopwatch for a piece of code. Return a measuring one for each name here to find out where time goes.
inline TAccumilativeStopWatch& GetAccumilativeTimer(std::string_view) {
  static TDummyTAccumilativeStopWatch timer;
  return timer;
}

}  // namespace Brantex
