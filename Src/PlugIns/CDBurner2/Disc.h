#pragma once
#include <string>

#include "PlugIns/CDBurner2/DiscTexts.h"

namespace Brantex {

class TMediaFileSystem;
class TMwCDBurnerBaseAction;
class TXorriso;

// The disc in a recorder, or a file that serves as one. What goes wrong stands in the action's log.
class TDisc {
 public:
  TDisc(TMwCDBurnerBaseAction& action, std::string address) : FAction(action), FAddress(std::move(address)) {}

  const std::string& Address() const { return FAddress; }  // for xorriso
  // Looks what is in the recorder now, which also closes its tray. False when the recorder can't be used.
  bool Look();
  bool HasReadableSessions();
  bool IsWritable() const;
  bool IsErasable() const;
  bool IsBlank() const;
  std::string TypeName() const { return GetMediaTypeString(MediaTypeOf(FProfile)); }

  struct TBurnOptions {
    bool Close = false, KeepsSessions = false;
    TIMAPI2BurnVerificationLevel Verification = TIMAPI2BurnVerificationLevel::None;
  };
  bool Write(const TMediaFileSystem& files, const TBurnOptions& options);
  bool WriteImage(const std::string& imageFile, const TBurnOptions& options);
  bool Erase(bool isQuick);
  bool Eject();

 private:
  void RequireRoom(bool keepsSessions) const;
  void ShowProgress(TXorriso& xorriso);
  void ShowPhase(TWritePhase phase, int percent);
  bool Verify(TIMAPI2BurnVerificationLevel level);
  bool IsSameAs(const std::string& imageFile, bool isQuick);
  bool IsFile() const;

  TMwCDBurnerBaseAction& FAction;
  const std::string FAddress;
  std::string FProfile, FStatus;
  int64_t FBlocks = 0;  // that can be read
  int FLastPhase = Verifying;
};

}  // namespace Brantex
