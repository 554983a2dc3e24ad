#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TDateSource { UseCurrent, UseSpecified, UseInputVariable, UseUTC };
CORVANE_ENUM(TDateSource, "UseCurrent: Use current date/time (when action is run)", "UseSpecified: The date in thedate",
             "UseInputVariable: The date in the variable inputvariable", "UseUTC: Use current UTC date/time (when action is run)")
enum class TManipulationType { Add, Subtract };
CORVANE_ENUM(TManipulationType, "Add", "Subtract")
enum class TManipulationUnit { Seconds, Minutes, Hours, Days, Weeks, Months, Years };
CORVANE_ENUM(TManipulationUnit, "Seconds", "Minutes", "Hours", "Days", "Weeks", "Months", "Years")

// The date that a variable holds or its text shows, also one such as 24/12/2026 that Get DateTime has written. Raises an EConvertError.
TDateTime DateIn(TMwAction& action, const std::string& variable);

// Puts a date and time into a variable, as a text of any form or as such, and moves it by some time before that.
class TDateTimeAction : public TMwAction {
 public:
  CORVANE_CLASS(TDateTimeAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;
  std::vector<std::string> GetDoubts() const override;
  std::string GetCopyRight() override { return "Get DateTime into Variable"; }

  // How older projects say it.
  bool GetUseNow() const { return DateSource == TDateSource::UseCurrent; }
  void SetUseNow(bool value) { DateSource = value ? TDateSource::UseCurrent : TDateSource::UseSpecified; }

  TDateTime GetTheDate() const { return FDate; }
  void SetTheDate(TDateTime value) { FDate = value, FHasDate = true; }
  bool HasTheDate() const { return FHasDate || DateSource == TDateSource::UseSpecified; }

  TDateSource DateSource = TDateSource::UseCurrent;
  TVariableName InputVariable;
  TManipulationType ManipulationType = TManipulationType::Add;
  TManipulationUnit ManipulationUnit = TManipulationUnit::Seconds;
  std::string ManipulationValue;  // a whole number; empty: no change
  std::string DateFormat = "ddMMyyyy";
  bool ForceSeparators = false;
  TVariableName MwVariable;

 private:
  std::string ExpandVariableName();
  std::string ExpandFormat();
  TDateTime ReadSource();
  void Manipulate(TDateTime& date, const std::string& amount);
  std::string FormatDate(const std::string& format, TDateTime date) const;
  std::string StoreDate(const std::string& variable, const std::string& format, TDateTime date);

  TDateTime FDate = Now();
  bool FHasDate = false;
};

}  // namespace Brantex
