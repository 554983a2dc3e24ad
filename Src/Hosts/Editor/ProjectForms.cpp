#include "Hosts/Editor/ProjectForms.h"

#include <algorithm>

#include "Hosts/Editor/RenameVariable.h"

namespace Brantex {

// ---- Variables -------------------------------------------------------------------------------------------------------------------------

TVariableForm::TVariableForm(const PVariableNameSpace& names, const PVariable& variable)
    : TForm("Variable"), FNames(names), FVariable(variable) {
  Edit("edtName", "Name", "Name");
  DropDown("cboType", "Type", "VariableType")
      .WithItems({"Any", "Text", "Whole number", "Number", "Date and time", "Yes or no", "Password"});
  Edit("edtValue", "Value", "DefaultValue");
  Password("edtPassword", "Value", "DefaultValue");
  Edit("edtComment", "Comment", "Comment");
  Check("chkPersistent", "Keep its value for the next run", "IsPersistent");
  Check("chkMacro", "Evaluate its value each time that it is read", "IsMacro");
  Check("chkEnvironment", "Programs get it as an environment variable", "MakeEnv");
  Read(dynamic_cast<TObject&>(*variable));
}

void TVariableForm::Rules(const TControl*) {
  const bool isPassword = Find("cboType").Index() == int(TVariableType::btPassword);
  Find("edtPassword").Visible = isPassword;
  Find("edtValue").Visible = !isPassword;
}

TPage::TProblem TVariableForm::Validate() {
  const TControl& name = Find("edtName");
  if (Text::Same(name.Text(), FVariable->GetName())) return {};
  return {ProblemOfNewName(*FNames, name.Text()), &name};
}

void TVariableForm::Store() {
  FNames->RemoveVariable(FVariable->GetName());
  Write(dynamic_cast<TObject&>(*FVariable));
  FNames->AddVariable(FVariable);
}

// ---- Action lists ----------------------------------------------------------------------------------------------------------------------

namespace {

const std::vector<std::string> kTypes = {"Text", "Whole number", "Number", "Yes or no", "Date and time"};  // as TTargetParamType has them

std::string Cell(const std::vector<std::string>& row, size_t column) { return column < row.size() ? row[column] : std::string(); }

}  // namespace

TListForm::TListForm(const PTarget& list, const std::vector<PTarget>& all) : TForm("Action list"), FList(list) {
  TControl& name = Edit("edtName", "Name", "");
  name.Value = list->GetListName();
  name.Enabled = !list->GetIsMain();  // it is found by its name
  Heading("Parameters");
  TControl& parameters = Grid("gridParameters", "",
                              {{"Name"}, {"Type", kTypes, false, true}, {"Value when none is given"}, {"Its value afterwards goes into"}});
  std::vector<std::shared_ptr<ITargetParameter>> ordered = list->GetParameters()->ToList();
  std::ranges::stable_sort(ordered, {}, [](const auto& parameter) { return parameter->GetDisplayOrder(); });
  for (const auto& parameter : ordered) {
    parameters.Rows.push_back({parameter->AsVariable()->GetName(), kTypes[size_t(parameter->GetParamType())],
                               parameter->AsVariable()->GetDefaultValue(), parameter->GetReturnValueToVariable()});
  }
  RowButtons();
  TControl& before = Add(TControl::CheckList, "lstBefore", "Lists that run before it");
  for (const PTarget& other : all) {
    if (other == list) continue;
    FOthers.push_back(other);
    before.Items.push_back(other->GetListName());
    if (list->GetDependencies()->IndexOf(other->GetTargetID()) >= 0) before.Rows.push_back({other->GetListName()});
  }
  before.Visible = !FOthers.empty();
}

TPage::TProblem TListForm::Validate() {
  const TControl& name = Find("edtName");
  if (name.Text().empty()) return {"An action list needs a name", &name};
  const bool isTaken = std::ranges::any_of(FOthers, [&](const PTarget& other) { return Text::Same(other->GetListName(), name.Text()); });
  if (isTaken) return {"There is an action list \"" + name.Text() + "\" already", &name};
  return {};
}

void TListForm::Store() {
  FList->SetListName(Find("edtName").Text());
  StoreParameters();
  StoreDependencies();
}

void TListForm::StoreParameters() {
  const TRows& rows = Find("gridParameters").Rows;
  auto parameters = FList->GetParameters();
  for (const auto& parameter : parameters->ToList()) {
    const std::string name = parameter->AsVariable()->GetName();
    if (std::ranges::none_of(rows, [&](const auto& row) { return Text::Same(Cell(row, 0), name); })) parameters->RemoveParam(parameter);
  }
  int order = 0;
  for (const auto& row : rows) {
    if (Cell(row, 0).empty()) continue;
    auto parameter = parameters->GetParamByName(row[0]);
    if (!parameter) parameter = parameters->AddNewParameter(row[0]);
    const auto type = std::ranges::find(kTypes, Cell(row, 1));
    parameter->SetParamType(type == kTypes.end() ? TTargetParamType::paString : TTargetParamType(type - kTypes.begin()));
    parameter->AsVariable()->SetDefaultValue(Cell(row, 2));
    parameter->SetReturnValueToVariable(Cell(row, 3));
    parameter->SetDisplayOrder(order++);
  }
}

void TListForm::StoreDependencies() {
  auto dependencies = FList->GetDependencies();
  for (const PTarget& other : FOthers) {
    const int index = dependencies->IndexOf(other->GetTargetID());
    const TRows& before = Find("lstBefore").Rows;
    const bool isBefore = std::ranges::find(before, std::vector{other->GetListName()}) != before.end();
    if (isBefore && index < 0) dependencies->Add(other->GetTargetID(), nullptr, false, true);
    if (!isBefore && index >= 0) dependencies->Delete(dependencies->GetItem(index));
  }
}

}  // namespace Brantex
