#include "PlugIns/CDBurner2/DiscActions.h"

namespace Brantex {

using enum TCheckDiscActionType;

// ---- Burn ISO Image --------------------------------------------------------------------------------------------------------------------

bool TMwCDBurnISOAction::DoAction() {
  SendProgress("", 0);
  std::string file;
  if (!TryExpandPath(*this, "ISOFile", ISOFile, file)) return false;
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
  return Require(error, ISOFile, "ISO File", "A ISO file has not been selected") && hasBurner;
}

const TClass& TMwCDBurnISOAction::Class() {
  using T = TMwCDBurnISOAction;
  static const TClass& info = WithBurning(Describe<T, TMwCDBurnerBaseAction>("TMwCDBurnISOAction").StoredAs("action.burner.burniso"))
      .Published<&T::ISOFile>("ISOFile");
  return info;
}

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
    case cdatNothing:
      break;
    case cdatEject:
      if (!Disc().Eject()) return false;
      LogSuccess("Disc ejected");
      break;
    case cdatLoad:
      if (!Disc().Look()) return FailWith(*this, {"Selected recorder is not supported by IMAPI2!"});
      LogSuccess("Disc loaded");
      break;
    case cdatWait5sec:
      Pause(5);
      break;
    case cdatWait10sec:
      Pause(10);
      break;
    case cdatWait30sec:
      Pause(30);
      break;
    case cdatWait60sec:
      Pause(60);
      break;
    case cdatCheckDiscReady_Fail:
      return WaitForMedium();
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

const TClass& TMwCDCheckReadyAction::Class() {
  using T = TMwCDCheckReadyAction;
  static const TClass& info = Describe<T, TMwCDBurnerBaseAction>("TMwCDCheckReadyAction")
      .StoredAs("action.burner.checkready")
      .Published<&T::CDBurner>("CDBurner")
      .Published<&T::Action1>("Action1").Default(cdatNothing)
      .Published<&T::Action2>("Action2").Default(cdatNothing)
      .Published<&T::Action3>("Action3").Default(cdatNothing)
      .Published<&T::Action4>("Action4").Default(cdatNothing)
      .Published<&T::Action5>("Action5").Default(cdatNothing)
      .Published<&T::Action6>("Action6").Default(cdatNothing)
      .Published<&T::Action7>("Action7").Default(cdatNothing)
      .Published<&T::Action8>("Action8").Default(cdatNothing);
  return info;
}

// ---- Erase CD/DVD RW disc --------------------------------------------------------------------------------------------------------------

bool TMwCDEraseCDRWAction::DoAction() {
  if (!LookForMedium(&TDisc::IsErasable)) return false;
  LogInfo("Erasing...");
  if (!Disc().Erase(QuickErase)) return false;
  LogSuccess("Erasing done.");
  return true;
}

const TClass& TMwCDEraseCDRWAction::Class() {
  using T = TMwCDEraseCDRWAction;
  static const TClass& info = Describe<T, TMwCDBurnerBaseAction>("TMwCDEraseCDRWAction")
      .StoredAs("action.cd-dvd.erase")
      .Published<&T::EjectAfter>("EjectAfter").Default(false)
      .Published<&T::CDBurner>("CDBurner")
      .Published<&T::QuickErase>("QuickErase").Default(true);
  return info;
}

}  // namespace Brantex
