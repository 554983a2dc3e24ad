#pragma once
#include <string>

#include "Platform/ClassTable.h"

namespace Brantex {

enum class TIMAPI2BurnVerificationLevel { None, Quick, Full };
CORVANE_ENUM(TIMAPI2BurnVerificationLevel, "None", "Quick", "Full")

// The steps of a write, as the log names them.
enum TWritePhase {
  ValidatingMedia,
  FormattingMedia,
  InitializingHardware,
  CalibratingPower,
  WritingData,
  Finalization,
  Completed,
  Verifying
};
std::string FormatDataWriteActionToString(int phase);  // empty for any other number

std::string GetMediaTypeString(int type);
int MediaTypeOf(const std::string& profile);  // by the name that the burning program has for the disc

}  // namespace Brantex
