#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Fails the wait with a message of its own; an empty one logs nothing.
struct EWaitException : Exception {
  using Exception::Exception;
};

// Base of actions that wait for something: it tests the descendant's condition at an interval, gives up in time, and decides about the children.
class TBaseWaitAction : public TMwAction {
 public:
  CORVANE_CLASS(TBaseWaitAction)
  void Init() override;
  bool Execute() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  bool GetTimedOut() override { return FTimedOut; }

  TAmount PollInterval = 2;  // seconds
  bool EnableTimeout = false;
  uint32_t Timeout = 90;  // seconds
  bool FailIfTimedOut = true;

 protected:
  virtual std::string GetAim() const { return {}; }  // what it waits for, as a sentence: who only hears of the failure needs it
  virtual void InitialiseWaitFunction() {}
  virtual bool PollWaitCondition() = 0;  // true when the wait is over; runs on the action's thread
  virtual void FinalizeWaitFunction() {}

 private:
  int64_t ElapsedSeconds() const;
  std::string ElapsedText() const;
  bool Wait();
  bool GaveUp();
  bool Succeeded();
  bool RunScript(const char* name);
  std::chrono::steady_clock::time_point FStarted;
  bool FTimedOut = false;
};

}  // namespace Brantex
