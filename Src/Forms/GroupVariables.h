#pragma once
#include "Forms/Cells.h"
#include "Forms/PropertyPage.h"

namespace Brantex {

// The variables that only the actions in a group see.
class TGroupVariablesPage : public TPropertyPage, public IHasCells {
 public:
  TGroupVariablesPage();
  void ReadActionData(TMwAction& action) override;
  void WriteActionData(TMwAction& action) override;
  void Press(TControl& button) override;
  TCell CellOf(const TControl& grid, size_t row) override;

 protected:
  void Rules(const TControl* changed) override;

 private:
  void ShowVariables();
  void Store(std::vector<std::string>& row);
  void Rename(const std::string& from, const std::string& to);
  void EditChosen();

  PVariableNameSpace FNames;
};

}  // namespace Brantex
