#include "Forms/GroupVariables.h"

#include <algorithm>

#include "Forms/ProjectForms.h"
#include "Forms/RenameVariable.h"

namespace Brantex {
namespace {

constexpr const char* kHiddenValue = "****";
enum TVariableColumn { kVariable, kVariableValue, kVariableBefore, kVariableColumns };

std::string ShownValue(IVariable& variable) { return variable.GetIsPassword() ? kHiddenValue : variable.GetDefaultValue(); }

std::string FreeName(TVariableNamespace& names) {
  int number = 1;
  while (names.ContainsVariable("VALUE" + std::to_string(number))) ++number;
  return "VALUE" + std::to_string(number);
}

}  // namespace

TGroupVariablesPage::TGroupVariablesPage() : TPropertyPage("Variables") {
  Note("lblScope", "Only the actions in this group see them. They begin with these values each time that the group runs.");
  Grid("gridVariables", "", {{"Variable"}, {"Value"}, {}}).Columns[kVariableBefore].IsHidden = true;
  RowButtons();
  Button("btnSettings", "Settings…");
}

void TGroupVariablesPage::ReadActionData(TMwAction& action) {
  FNames = action.GetVariableNameSpace();
  TPropertyPage::ReadActionData(action);
  ShowVariables();
}

void TGroupVariablesPage::ShowVariables() {
  TControl& grid = Find("gridVariables");
  grid.Rows.clear();
  for (const PVariable& variable : FNames->Variables())
    grid.Rows.push_back({variable->GetName(), ShownValue(*variable), variable->GetName()});
  grid.SetUnchanged();
}

// What is wrong with one of them keeps none of the others from being stored.
void TGroupVariablesPage::WriteActionData(TMwAction&) {
  TControl& grid = Find("gridVariables");
  if (!grid.IsChanged()) return;
  for (const PVariable& variable : FNames->Variables()) {
    const bool isThere = std::ranges::any_of(
        grid.Rows, [&](const auto& row) { return row.size() == kVariableColumns && row[kVariableBefore] == variable->GetName(); });
    if (!isThere) FNames->RemoveVariable(variable->GetName());
  }
  std::string problem;
  for (std::vector<std::string>& row : grid.Rows) {
    try {
      Store(row);
    } catch (const Exception& e) {
      problem = e.what();
    }
  }
  if (!problem.empty()) throw Exception(problem);
  grid.SetUnchanged();
}

void TGroupVariablesPage::Store(std::vector<std::string>& row) {
  row.resize(kVariableColumns);
  const std::string name(Text::Trim(row[kVariable]));
  if (row[kVariableBefore].empty()) {
    const std::string problem = name.empty() ? "" : ProblemOfNewName(*FNames, name);
    const bool isNamed = !name.empty() && problem.empty();
    if (isNamed || !row[kVariableValue].empty()) {  // a value without a right name would be gone with the page
      row[kVariableBefore] = isNamed ? name : FreeName(*FNames);
      FNames->AddVariable(row[kVariableBefore], {}, TVariableType::btVariant, {}, row[kVariableValue], false, false, false);
    }
    if (!problem.empty()) throw Exception(problem);
  } else {
    const PVariable variable = FNames->GetVariable(row[kVariableBefore]);
    if (row[kVariableValue] != ShownValue(*variable)) variable->SetDefaultValue(row[kVariableValue]);
    row[kVariableValue] = ShownValue(*variable);
    if (!name.empty()) Rename(row[kVariableBefore], name);
  }
  if (!name.empty()) row[kVariableBefore] = name;
  row[kVariable] = row[kVariableBefore];
}

void TGroupVariablesPage::Rename(const std::string& from, const std::string& to) {
  if (from == to) return;
  if (!Text::Same(from, to)) {
    if (const std::string problem = ProblemOfNewName(*FNames, to); !problem.empty()) throw Exception(problem);
  }
  const std::vector<std::string> left = RenameGroupVariable(*FAction, from, to);
  if (left.empty()) return;
  Host().Later("left", 0, [this, left] { Host().Ask("Corvane", std::string(kLeftByRenaming) + "\n" + Text::Join(left, "\n"), {"OK"}); });
}

void TGroupVariablesPage::Rules(const TControl*) { Find("btnSettings").Enabled = Find("gridVariables").Selected.size() == 1; }

void TGroupVariablesPage::Press(TControl& button) { button.Name == "btnSettings" ? EditChosen() : TPropertyPage::Press(button); }

IHasCells::TCell TGroupVariablesPage::CellOf(const TControl& grid, size_t row) {
  const std::vector<std::string>& cells = grid.Rows[row];
  const PVariable variable = cells.size() == kVariableColumns ? FNames->GetVariable(cells[kVariableBefore]) : nullptr;
  return variable && variable->GetIsPassword() ? TCell{.Password = variable->GetDefaultValue()} : TCell();
}

void TGroupVariablesPage::EditChosen() {
  const TControl& grid = Find("gridVariables");
  const std::vector<std::string> row = grid.Rows[size_t(grid.Selected[0])];
  const PVariable variable = row.size() == kVariableColumns ? FNames->GetVariable(row[kVariableBefore]) : nullptr;
  if (!variable) return;  // it has no name yet
  TVariableForm form(FNames, variable);
  if (!Host().ShowForm(form)) return;
  Rename(variable->GetName(), form.Find("edtName").Text());
  form.Store();
  ShowVariables();
}

}  // namespace Brantex
