#include "PlugIns/CDBurner2/DiscActions.h"

namespace Brantex {

using enum TCheckDiscActionType;

// ---- Burn ISO Image --------------------------------------------------------------------------------------------------------------------

bool TMwCDBurnISOAction::DoAction() {
  SendProgress("", 0);
  std::string file;
  if (!Expand("ISOFile", ISOFile, file)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"ISO file not found: " + file});
  try {
    FileOps::OpenSource(file);
  } catch (const EOSError& e) {
    return FailWith(*this, {"Unable to open iso file : " + file + "\r\n" + e.what()});
  }
  if (!LookForMedium(&TDisc::IsWritable)) return false;
  return Burn([&] { return Disc().WriteImage(file, {.Close = CloseDisc, .Verification = BurnVerificationLevel}); });
}

bool TMwCDBurnISOAction::Validate(TMwActionValidationError& error) {
  const bool hasBurner = RequireBurner(error);
  return Require(error, ISOFile, "ISOFile", "A ISO file has not been selected") && hasBurner;
}

// clang-format off
const TClass& TMwCDBurnISOAction::Class() {
  using T = TMwCDBurnISOAction;
  static const TClass& info = WithBurning(Describe<T, TMwCDBurnerBaseAction>("TMwCDBurnISOAction")
      .Title("Burn ISO Image").HelpPage(2150, "Plugins\\BurnISO.html")
          .StoredAs("action.burner.burniso").Summary("Writes an image file on a disc.")
      .Sample(R"(action.burner.burniso
begin
  cdburner = Writer
  isofile = "%PROJECTDIR%/disc.iso"
end)").Section("Burn ISO"))
      .Published<&T::ISOFile>("ISOFile").Caption("ISO Filename").Help("The image file to write on the disc");
  return info;
}
// clang-format on

// ---- Check CD Ready --------------------------------------------------------------------------------------------------------------------

bool TMwCDCheckReadyAction::DoAction() {
  for (const TCheckDiscActionType step : {Action1, Action2, Action3, Action4, Action5, Action6, Action7, Action8}) {
    if (const auto result = Do(step)) return *result;
    if (IsEnding()) return false;
  }
  return true;
}

std::optional<bool> TMwCDCheckReadyAction::Do(TCheckDiscActionType step) {
  switch (step) {
    case cdatNothing: break;
    case cdatEject:
      if (!Disc().Eject()) return false;
      LogSuccess("Disc ejected");
      break;
    case cdatLoad:
      if (!Disc().Look()) return FailWith(*this, {"Selected recorder is not supported by IMAPI2!"});
      LogSuccess("Disc loaded");
      break;
    case cdatWait5sec: Pause(5); break;
    case cdatWait10sec: Pause(10); break;
    case cdatWait30sec: Pause(30); break;
    case cdatWait60sec: Pause(60); break;
    case cdatCheckDiscReady_Fail: return WaitForMedium();
    case cdatCheckDiscReady_NoFail:
      if (WaitForMedium()) return true;
      break;
  }
  return {};
}

void TMwCDCheckReadyAction::Pause(int seconds) {
  LogInfo("Waiting " + std::to_string(seconds) + " seconds...");
  Sleep(uint32_t(seconds) * 1000);
}

bool TMwCDCheckReadyAction::WaitForMedium() {
  constexpr int kQueries = 10;
  LogInfo("Waiting for media..");
  for (int i = 0; i < kQueries && !IsEnding(); ++i) {
    const bool isReady = Disc().Look() && Disc().IsWritable();
    Sleep(1000);
    if (!isReady) continue;
    LogSuccess("Media in drive is : [" + Disc().TypeName() + "]");
    return true;
  }
  return FailWith(*this, {"Disc not ready"});
}

// clang-format off
const TClass& TMwCDCheckReadyAction::Class() {
  using T = TMwCDCheckReadyAction;
  static const TClass& info = Describe<T, TMwCDBurnerBaseAction>("TMwCDCheckReadyAction")
      .Title("Check CD Ready").HelpPage(2160, "Plugins\\CheckCDReady.html")
      .StoredAs("action.burner.checkready")
      .Summary("Does up to eight steps with a recorder: opens or closes its tray, waits, or looks whether a disc is in it.")
      .Sample(R"(action.burner.checkready
begin
  cdburner = Writer
  action1 = cdatLoad
  action2 = cdatCheckDiscReady_Fail
end)")
      .Section("Check Ready")
      .Published<&T::CDBurner>("CDBurner").Caption("CD/DVD Burner Alias")
          .Help("The alias of the CD/DVD Burner, see the CD/DVD Burner options")
      .Published<&T::Action1>("Action1").Default(cdatNothing).Caption("Action 1")
          .Help("The first step")
      .Published<&T::Action2>("Action2").Default(cdatNothing).Caption("Action 2")
      .Published<&T::Action3>("Action3").Default(cdatNothing).Caption("Action 3")
      .Published<&T::Action4>("Action4").Default(cdatNothing).Caption("Action 4")
      .Published<&T::Action5>("Action5").Default(cdatNothing).Caption("Action 5")
      .Published<&T::Action6>("Action6").Default(cdatNothing).Caption("Action 6")
      .Published<&T::Action7>("Action7").Default(cdatNothing).Caption("Action 7")
      .Published<&T::Action8>("Action8").Default(cdatNothing).Caption("Action 8");
  return info;
}
// clang-format on

// ---- Erase CD/DVD RW disc --------------------------------------------------------------------------------------------------------------

bool TMwCDEraseCDRWAction::DoAction() {
  if (!LookForMedium(&TDisc::IsErasable)) return false;
  LogInfo("Erasing...");
  if (!Disc().Erase(QuickErase)) return false;
  LogSuccess("Erasing done.");
  return true;
}

// clang-format off
const TClass& TMwCDEraseCDRWAction::Class() {
  using T = TMwCDEraseCDRWAction;
  static const TClass& info = Describe<T, TMwCDBurnerBaseAction>("TMwCDEraseCDRWAction")
      .Title("Erase CD/DVD RW disc").HelpPage(2170, "Plugins\\EraseCDRW.html")
      .StoredAs("action.cd-dvd.erase")
      .Summary("Erases a disc that can be written again.")
      .Section("Erase CDRW")
      .Published<&T::EjectAfter>("EjectAfter").Default(false).Help("Has no effect: the tray stays closed").NoEffect()
      .Published<&T::CDBurner>("CDBurner").Caption("CD/DVD Burner Alias")
          .Help("The alias of the CD/DVD Burner, see the CD/DVD Burner options")
      .Published<&T::QuickErase>("QuickErase").Default(true).Caption("Quick Erase")
          .Help("Quick erase will erase the media quickly i.e., data is still on the media, just the File and Directory descriptor "
                "information is deleted.");
  return info;
}

}  // namespace Brantex
