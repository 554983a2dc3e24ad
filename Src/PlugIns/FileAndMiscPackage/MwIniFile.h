#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

class TBrantexIniFile;

enum class TIniValueType { vtString, vtBool, vtInteger };
CORVANE_ENUM(TIniValueType, "vtString: Text", "vtBool: True or false", "vtInteger: Whole number")

// Base of the actions on one section of an ini file.
class TCustomIniFileAction : public TMwAction {
 public:
  CORVANE_CLASS(TCustomIniFileAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + IniFile + " ]"; }

  TIniValueType GetValueType() const { return FValueType; }
  virtual void SetValueType(TIniValueType value) { FValueType = value; }

  TFileName IniFile;
  std::string Section, ValueName;

 protected:
  virtual bool IsReading() const { return false; }
  // The work on the file, whose path and section are expanded. What it raises is a failure with the file, which the log calls `name`.
  virtual bool ExecuteOn(const std::string& path, const std::string& name, const std::string& section) = 0;
  virtual bool ExpandValues() { return true; }
  // Expands it. Otherwise the log has the failure with the text as it was written, and the reason.
  template <class T, class R>
  bool ExpandOrSay(const std::string& failure, const T& value, R& result) {
    try {
      result = Expand<R>(value);
      return true;
    } catch (const Exception& e) {
      return FailWith(*this, {failure + value, e.what()});
    }
  }

 private:
  bool ExpandSection(std::string& section);
  TIniValueType FValueType = TIniValueType::vtString;
};

// Reads one value of an ini file into a variable.
class TReadIniFileAction : public TCustomIniFileAction {
 public:
  CORVANE_CLASS(TReadIniFileAction)
  bool Validate(TMwActionValidationError& error) override;
  void SetValueType(TIniValueType value) override;

  TVariableName VariableName;
  std::string DefaultValue;             // for a value that is missing
  bool ExpandVariablesInValue = false;  // of a text

 protected:
  bool IsReading() const override { return true; }
  bool ExpandValues() override;
  bool ExecuteOn(const std::string& path, const std::string& name, const std::string& section) override;

 private:
  TVariant ReadValue(const TBrantexIniFile& file, const std::string& section);
  std::string FName, FDefault;
};

// Writes one value of an ini file.
class TWriteIniFileAction : public TCustomIniFileAction {
 public:
  CORVANE_CLASS(TWriteIniFileAction)
  bool Validate(TMwActionValidationError& error) override;

  std::string NewValue;
  bool AllowCreate = false;    // a file that does not exist
  bool DeleteIfBlank = false;  // an empty text deletes the value

 protected:
  bool ExpandValues() override;
  bool ExecuteOn(const std::string& path, const std::string& name, const std::string& section) override;

 private:
  std::string FName, FValue;
};

// Erases a section with all its values.
class TEraseIniFileSectionAction : public TCustomIniFileAction {
 public:
  CORVANE_CLASS(TEraseIniFileSectionAction)

 protected:
  bool ExecuteOn(const std::string& path, const std::string& name, const std::string& section) override;
};

}  // namespace Brantex
