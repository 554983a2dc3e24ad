#pragma once
#include "PlugIns/CDBurner2/BurnerBaseAction.h"

namespace Brantex {

// Writes an image file on a disc.
class TMwCDBurnISOAction : public TMwCDBurnerBaseAction {
 public:
  CORVANE_CLASS(TMwCDBurnISOAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Burn ISO Image"; }
  std::string GetFormattedDescription() override { return WithBurner(" - " + ISOFile); }
  std::string GetQuickHelpFilename() override { return "Plugins\\BurnISO.html"; }
  int GetHelpTopicID() override { return 2150; }

  std::string ISOFile;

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
CORVANE_ENUM(TCheckDiscActionType, "cdatNothing", "cdatEject", "cdatLoad", "cdatWait5sec", "cdatWait10sec", "cdatWait30sec",
             "cdatWait60sec", "cdatCheckDiscReady_Fail", "cdatCheckDiscReady_NoFail")

// Opens and closes the tray and waits for a disc, in up to eight steps.
class TMwCDCheckReadyAction : public TMwCDBurnerBaseAction {
 public:
  CORVANE_CLASS(TMwCDCheckReadyAction)
  bool Validate(TMwActionValidationError& error) override { return RequireBurner(error); }
  std::string GetActionName() const override { return "Check CD Ready"; }
  std::string GetFormattedDescription() override { return WithBurner(); }
  std::string GetQuickHelpFilename() override { return "Plugins\\CheckCDReady.html"; }
  int GetHelpTopicID() override { return 2160; }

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
  std::string GetActionName() const override { return "Erase CD/DVD RW disc"; }
  std::string GetFormattedDescription() override { return WithBurner(); }
  std::string GetQuickHelpFilename() override { return "Plugins\\EraseCDRW.html"; }
  int GetHelpTopicID() override { return 2170; }

  bool QuickErase = true;

 protected:
  bool DoAction() override;
};

}  // namespace Brantex
