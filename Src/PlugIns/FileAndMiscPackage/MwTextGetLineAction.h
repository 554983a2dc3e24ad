#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TMwLine { tlFirst, tlIndex, tlLast };
CORVANE_ENUM(TMwLine, "tlFirst: First", "tlIndex: The one that lineindex says", "tlLast: Last")
enum class TMwLineSep { tlsCRLF, tlsCR, tlsLF, tlsTab, tlsCustom };
CORVANE_ENUM(TMwLineSep, "tlsCRLF: Every kind of line break", "tlsCR: Line breaks, as old Macs had them", "tlsLF: Line breaks",
             "tlsTab: Tab", "tlsCustom: The text in customlinesepchar")

// Puts one item of a text list, from a file or the action itself, into a variable.
class TMwTextGetLineAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwTextGetLineAction)
  void Init() override;
  bool Execute() override;
  std::vector<std::string> GetDoubts() const override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  const std::string& GetCustomLineSepChar() const { return FCustomLineSepChar; }
  void SetCustomLineSepChar(const std::string& value);

  // Who names a file and says nothing else doesn't mean that its text may read variables.
  bool GetExpandVars() const { return FExpandVars.value_or(!UseFile); }
  void SetExpandVars(bool value) { FExpandVars = value; }

  TFileName FileName;
  std::string SourceText;
  bool UseFile = false;
  TMwLine LineToGet = TMwLine::tlFirst;
  int LineIndex = 0;  // from 0
  TVariableName OutVariable;
  TMwLineSep LineSepType = TMwLineSep::tlsCRLF;

 private:
  bool ReadList(std::string& text);
  bool HasOwnItem();  // and nobody has set the variable since
  void Keep(const std::string& item);
  bool FindNothing(const std::string& why);
  std::string Separator() const;
  std::string PositionText() const;
  std::string FCustomLineSepChar = ",";
  std::string FLongSeparator;  // what was written for it, when that is more than a sign
  std::optional<bool> FExpandVars;
  std::optional<int> FChanges;  // of the variable, as the last pass has left it
  TVariant FBefore;             // what it had before that
};

}  // namespace Brantex
