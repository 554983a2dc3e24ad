#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TEndDateSource { dsNow, dsVariable };
CORVANE_ENUM(TEndDateSource, "dsNow: Now", "dsVariable: Variable")
enum class TResultType { Formatted, Years, Months, Days, Hours, Minutes, Seconds, MilliSeconds };
CORVANE_ENUM(TResultType, "Formatted: A text such as 1 day, 10 hours", "Years: Years", "Months: Months", "Days: Days", "Hours: Hours",
             "Minutes: Minutes", "Seconds: Seconds", "MilliSeconds: MilliSeconds")
enum class TTimeFormat { Default, Full, ShortAbbreviated, ShortColon, ShortColonPadded, FullTimeAbbreviated };
CORVANE_ENUM(TTimeFormat, "Default", "Full", "ShortAbbreviated", "ShortColon", "ShortColonPadded", "FullTimeAbbreviated")

// Measures the time from one moment to another, or to now, and puts it into a variable.
class TDateDiffAction : public TMwAction {
 public:
  CORVANE_CLASS(TDateDiffAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedResult(int64_t milliseconds) const;

  TVariableName StartDateVariableName, EndDateVariableName, ResultVariableName;
  TEndDateSource EndDateSource = TEndDateSource::dsNow;
  TResultType ResultType = TResultType::Formatted;
  TTimeFormat TimeFormat = TTimeFormat::Default;

 private:
  int64_t Count(TDateTime from, TDateTime to) const;
  TDateTime ReadDate(const std::string& variable);
};

}  // namespace Brantex
