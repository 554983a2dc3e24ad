#pragma once
#include "PlugIns/CDBurner2/BurnerBaseAction.h"

namespace Brantex {

// Writes an image file on a disc.
class TMwCDBurnISOAction : public TMwCDBurnerBaseAction {
 public:
  CORVANE_CLASS(TMwCDBurnISOAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return WithBurner(" - " + ISOFile); }

  TFileName ISOFile;

 protected:
  bool DoAction() override;
};

enum class TCheckDiscActionType {
  cdatNothing,
  cdatEject,
  cdatLoad,
  cdatWait5sec,
  cdatWait10sec,
  cdatWait30sec,
  cdatWait60sec,
  cdatCheckDiscReady_Fail,
  cdatCheckDiscReady_NoFail
};
CORVANE_ENUM(TCheckDiscActionType, "cdatNothing: Nothing", "cdatEject: Eject disc", "cdatLoad: Load disc", "cdatWait5sec: Pause 5 seconds",
             "cdatWait10sec: Pause 10 seconds", "cdatWait30sec: Pause 30 seconds", "cdatWait60sec: Pause 60 seconds",
             "cdatCheckDiscReady_Fail: Check disc ready (10 sec timeout) - fail if not ready",
             "cdatCheckDiscReady_NoFail: Check disc ready (10 sec timeout) - continue if not ready")

// Opens and closes the tray and waits for a disc, in up to eight steps.
class TMwCDCheckReadyAction : public TMwCDBurnerBaseAction {
 public:
  CORVANE_CLASS(TMwCDCheckReadyAction)
  bool Validate(TMwActionValidationError& error) override { return RequireBurner(error); }
  std::string GetFormattedDescription() override { return WithBurner(); }

  TCheckDiscActionType Action1{}, Action2{}, Action3{}, Action4{}, Action5{}, Action6{}, Action7{}, Action8{};

 protected:
  bool DoAction() override;

 private:
  std::optional<bool> Do(TCheckDiscActionType step);  // the action's result when the step decides it
  void Pause(int seconds);
  bool WaitForMedium();
};

class TMwCDEraseCDRWAction : public TMwCDBurnerBaseAction {
 public:
  CORVANE_CLASS(TMwCDEraseCDRWAction)
  TMwCDEraseCDRWAction() { SetCanTerminate(false); }  // half erased is no disc
  bool Validate(TMwActionValidationError& error) override { return RequireBurner(error); }
  std::string GetFormattedDescription() override { return WithBurner(); }

  bool QuickErase = true;

 protected:
  bool DoAction() override;
};

}  // namespace Brantex
