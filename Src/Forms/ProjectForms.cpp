#include "Forms/ProjectForms.h"

#include <algorithm>
#include <ranges>

#include "Core/Actions/ActionScripts.h"
#include "Core/Project/GlobalScript.h"
#include "Core/Project/Root.h"
#include "Core/Scripting/Provider.h"
#include "Core/Stepping/TargetDependencyResolver.h"
#include "Core/Variables/Variable.h"
#include "Forms/Cells.h"
#include "Forms/ParameterRows.h"
#include "Forms/RenameVariable.h"

namespace Brantex {
namespace {

std::string CellOf(const std::vector<std::string>& row, size_t column) { return column < row.size() ? row[column] : std::string(); }

// What a run would refuse. A text with references is made when it begins.
std::string ProblemOfValue(TVariableType type, const std::string& value) {
  if (value.empty() || value.find_first_of("%$") != value.npos) return {};
  const auto trial = New<TVariable>();
  trial->SetVariableType(type);
  try {
    trial->SetAsString(value);
    return {};
  } catch (const std::exception&) {
    const std::string what = type == TVariableType::btBoolean    ? "neither True nor False"
                             : type == TVariableType::btDateTime ? "no date, such as 2027-03-31 18:30"
                             : type == TVariableType::btInteger  ? "no whole number"
                                                                 : "no number";
    return "\"" + value + "\" is " + what;
  }
}

// A value of the type as a run writes it. Raises for a format that makes none.
std::string Written(TVariableType type, const std::string& format) {
  const auto trial = New<TVariable>();
  trial->SetVariableType(type);
  trial->SetFormatString(format);
  trial->SetAsVariant(type == TVariableType::btDateTime ? TVariant(Now()) : type == TVariableType::btDouble ? TVariant(7.0) : TVariant(7));
  return trial->GetAsString();
}

}  // namespace

// ---- Variables -------------------------------------------------------------------------------------------------------------------------

TVariableForm::TVariableForm(const PVariableNameSpace& names, const PVariable& variable, const std::optional<std::string>& kept)
    : TForm("Variable"), FNames(names), FVariable(variable) {
  const auto caption = [](const char* property) { return std::string(TVariable::Class().FindProperty(property)->Caption); };
  Edit("edtName", "Name", "Name");
  DropDown("cboType", "Type", "VariableType").WithItems(kVariableTypes);
  const char* value = kept ? "First value" : "Value";
  Edit("edtValue", value, "DefaultValue").WithLines();
  Password("edtPassword", kept ? "First value, for all who have the project" : value, "DefaultValue");
  TControl& next = Add(variable->GetIsPassword() ? TControl::Password : TControl::Edit, "edtKept", "Value for the next run");
  next.WithLines().WithHint(
      "It is kept beside the file of the project, not in it. It is changed here at once, also for runs without the editor.");
  next.Value = kept.value_or("");
  Edit("edtFormat", "Format", "FormatString").WithUnit(" ");
  Edit("edtComment", "Comment", "Comment");
  TStrings groups;
  names->GetVariableGroupNames(groups);
  Combo("cboGroup", "Group", "GroupName").WithItems(groups.Lines()).WithHint("Variables of a group stand together in the editor.");
  Check("chkPath", "It is a path: \"..\" and \".\" in it are resolved", "CanonicalizePath").WithHint("/srv/app/../data becomes /srv/data");
  Check("chkPersistent", caption("IsPersistent"), "IsPersistent");
  Check("chkMacro", caption("IsMacro"), "IsMacro");
  Check("chkEnvironment", caption("MakeEnv"), "MakeEnv");
  FHasKept = kept.has_value();
  Read(dynamic_cast<TObject&>(*variable));
}

void TVariableForm::Rules(const TControl*) {
  Find("edtKept").Visible = FHasKept && Find("chkPersistent").On();
  const auto type = TVariableType(Find("cboType").Index());
  const bool isPassword = type == TVariableType::btPassword, isDate = type == TVariableType::btDateTime;
  const bool isNumber = type == TVariableType::btInteger || type == TVariableType::btDouble;
  Find("edtPassword").Visible = isPassword;
  Find("edtValue").Visible = !isPassword;
  Find("chkPersistent").Visible = FNames->GetNameSpaceScope() == TVariableScope::vtProject;  // others begin anew each time
  Find("cboGroup").Visible = Find("chkPersistent").Visible;
  Find("chkPath").Visible = type == TVariableType::btString;
  TControl& format = Find("edtFormat");
  format.Visible = isDate || isNumber || (type == TVariableType::btString && !format.ReadValue.ToText().empty());
  format.Hint = std::string("How it is written in texts: ") + (isDate                             ? "yyyy-mm-dd, dd.mm.yyyy hh:nn"
                                                               : type == TVariableType::btInteger ? "%.3d makes 007 of 7"
                                                                                                  : "%.2f makes 7.00 of 7");
  try {
    format.Unit = format.Text().empty() ? "" : "gives " + Written(type, format.Text());
  } catch (const std::exception&) {  // it is still being written
    format.Unit = "";
  }
}

TPage::TProblem TVariableForm::Validate() {
  const TControl &name = Find("edtName"), &value = Find("edtValue"), &format = Find("edtFormat");
  const auto type = TVariableType(Find("cboType").Index());
  if (!Text::Same(name.Text(), FVariable->GetName())) {
    const std::string problem = ProblemOfNewName(*FNames, name.Text());
    if (!problem.empty()) return {problem, &name};
  }
  for (const TControl* written : std::initializer_list<const TControl*>{&value, &Find("edtKept")}) {
    const std::string problem = written->IsChanged() || Find("cboType").IsChanged() ? ProblemOfValue(type, written->Text()) : "";
    if (!problem.empty()) return {problem, written};
  }
  if (!format.IsShown() || !format.IsChanged() || format.Text().empty()) return {};
  if (type != TVariableType::btDateTime && format.Text().find('%') == std::string::npos)
    return {"The value has no place in this format", &format};
  try {
    Written(type, format.Text());
    return {};
  } catch (const std::exception& e) {
    return {e.what(), &format};
  }
}

void TVariableForm::Store() {
  FNames->RemoveVariable(FVariable->GetName());
  Write(dynamic_cast<TObject&>(*FVariable));
  FNames->AddVariable(FVariable);
}

// ---- Action lists ----------------------------------------------------------------------------------------------------------------------

namespace {

const std::vector<std::string> kTypes = {"Text", "Whole number", "Number", "Yes or no", "Date and time"};  // as TTargetParamType has them

enum TParameterColumn { kName, kType, kDefault, kOldName };
enum TNeededColumn { kOn, kList, kValues, kAgain, kNumber };

TVariableType TypeCalled(const std::string& type) {
  constexpr TVariableType types[] = {TVariableType::btString, TVariableType::btInteger, TVariableType::btDouble, TVariableType::btBoolean,
                                     TVariableType::btDateTime};
  return types[size_t(std::ranges::find(kTypes, type) - kTypes.begin()) % kTypes.size()];
}

std::string Summary(const TRows& values) {
  std::string summary;
  for (const auto& row : values) {
    if (!CellOf(row, 1).empty()) summary += (summary.empty() ? "" : ", ") + row[0] + " = " + row[1];
    if (!CellOf(row, 2).empty()) summary += (summary.empty() ? "" : ", ") + row[0] + " into " + row[2];
  }
  return summary;
}

class TValuesForm : public TForm, public IHasCells {
 public:
  TValuesForm(const PTarget& list, const TRows& values)
      : TForm("Parameters of \"" + list->GetListName() + "\""), FList(list), FStored(values) {
    TControl& grid = Grid("gridParameters", "", kParameterColumns).WithHint(kEmptyHint);
    grid.Columns[0].IsFixed = true;
    for (const PVariable& variable : list->GetRootAction()->GetProject()->GetVariables()->Variables())
      grid.Columns[2].Items.push_back(variable->GetName());
    grid.Rows = values;
    OfferParameters(grid.Rows, *list);
  }
  TProblem Validate() override {
    const TControl& grid = Find("gridParameters");
    for (const auto& row : grid.Rows) {
      const auto parameter = FList->GetParameters()->GetParamByName(Brantex::CellOf(row, 0));
      const std::string problem = parameter ? ProblemOfValue(parameter->GetVariableType(), Brantex::CellOf(row, 1)) : "";
      if (!problem.empty()) return {row[0] + ": " + problem, &grid};
    }
    return {};
  }

  TCell CellOf(const TControl& grid, size_t row) override { return {.Default = ValueOfEmpty(grid.Rows[row], FList.get(), FStored)}; }

 private:
  PTarget FList;
  TRows FStored;
};

}  // namespace

TListForm::TListForm(const PTarget& list, const std::vector<PTarget>& all) : TForm("Action list"), FList(list) {
  TControl& name = Edit("edtName", "Name", "");
  name.Value = list->GetListName();
  name.Enabled = !Text::Same(list->GetListName(), "Default");  // it is found by its name
  Note("lblOthers", "Other projects that include this one may run the list by its old name: change it there, too.");
  Heading("Parameters");
  TControl& parameters = Grid("gridParameters", "", {{"Name"}, {"Type", kTypes, false, true, false, kTypes[0]}, {"Default value"}, {}});
  parameters.Columns[kOldName].IsHidden = true;
  for (const auto& parameter : InOrder(*list->GetParameters())) {
    const std::string parameterName = parameter->GetName();
    parameters.Rows.push_back({parameterName, kTypes[size_t(parameter->GetParamType())], parameter->GetDefaultValue(), parameterName});
  }
  RowButtons();
  OrderButtons("btnParameterUp", "btnParameterDown");
  std::ranges::copy_if(all, std::back_inserter(FOthers), [&](const PTarget& other) { return other != list; });
  AddNeeded();
  for (TControl& control : Controls()) control.SetUnchanged();
  Select(parameters, {});
}

void TListForm::AddNeeded() {
  const size_t first = Controls().size();
  Heading("Lists that run before it");
  std::vector<std::string> names;
  for (const PTarget& other : FOthers) names.push_back(other->GetListName());
  TControl& before = Grid("gridBefore", "",
                          {{"On", {}, true, false, false, "1"},
                           {"List", names, false, true},
                           {"Its parameters", {}, false, false, true},
                           {"Run again", {}, true},
                           {}});
  before.Columns[kNumber].IsHidden = true;
  before.Hint = "They run in this order. One that has run already, also for another list, is passed over unless \"Run again\" is ticked.";
  auto lists = FList->GetRootAction()->GetProject()->GetActionLists();
  for (const auto& dependency : FList->GetDependencies()->GetItems()) {
    const PTarget other = lists->GetListByTargetID(dependency->GetTargetID());
    const TNeeded& needed =
        FNeeded.emplace_back(dependency, other ? other->GetListName() : dependency->GetTargetID(), RowsOfValues(*dependency->GetParams()));
    before.Rows.push_back({dependency->GetEnabled() ? "1" : "", needed.List, Summary(needed.Values),
                           dependency->GetResetDependencyChain() ? "1" : "", std::to_string(FNeeded.size() - 1)});
  }
  RowButtons("btnAddBefore", "btnDeleteBefore");
  Button("btnValues", "Its parameters…");
  OrderButtons();
  if (!FOthers.empty() || !FNeeded.empty()) return;
  for (TControl& control : Controls() | std::views::drop(first)) control.Visible = false;
}

void TListForm::Rules(const TControl*) {
  Find("lblOthers").Visible = Find("edtName").Text() != FList->GetListName();
  Find("btnValues").Enabled = Find("gridBefore").Selected.size() == 1;
  MarkRepeated();
}

// A list that was just entered once more would be passed over: it has run.
void TListForm::MarkRepeated() {
  TRows& rows = Find("gridBefore").Rows;
  std::vector<std::string> lists;
  for (const auto& row : rows) lists.push_back(CellOf(row, kList));
  std::swap(lists, FEntered);  // now the ones before
  if (lists.size() != FEntered.size()) return;
  const auto entered = std::ranges::mismatch(FEntered, lists).in1;
  if (entered == FEntered.end() || entered->empty()) return;
  const auto first = std::ranges::find(FEntered, *entered);
  for (auto other = first + 1; other != FEntered.end(); ++other) {
    if (*other == *entered) rows[size_t(other - FEntered.begin())][kAgain] = "1";
  }
}

void TListForm::Press(TControl& button) {
  if (button.Name == "btnValues") return EditValues(size_t(Find("gridBefore").Selected[0]));
  if (button.Name == "btnUp" || button.Name == "btnDown") FEntered.clear();  // none is entered anew
  TForm::Press(button);
}

PTarget TListForm::ListCalled(const std::string& name) const {
  const auto list = std::ranges::find_if(FOthers, [&](const PTarget& other) { return other->GetListName() == name; });
  return list == FOthers.end() ? nullptr : *list;
}

TListForm::TNeeded& TListForm::NeededIn(std::vector<std::string>& row) {
  row.resize(kNumber + 1);
  if (row[kNumber].empty()) {
    row[kNumber] = std::to_string(FNeeded.size());
    FNeeded.emplace_back();
  }
  return FNeeded[size_t(std::stoul(row[kNumber]))];
}

void TListForm::EditValues(size_t row) {
  TRows rows = Find("gridBefore").Rows;
  const PTarget other = ListCalled(CellOf(rows[row], kList));
  if (!other) return;
  TNeeded& needed = NeededIn(rows[row]);
  TValuesForm form(other, needed.Values);
  if (form.Find("gridParameters").Rows.empty())
    return void(Host().Ask(PageName(), "\"" + other->GetListName() + "\" has no parameters.", {"OK"}));
  if (!Host().ShowForm(form)) return;
  needed.Values = RowsOfValues(*ValuesOfRows(form.Find("gridParameters").Rows, other.get(), needed.Values));
  rows[row][kValues] = Summary(needed.Values);
  ChangeRows(Find("gridBefore"), rows);
}

TPage::TProblem TListForm::Validate() {
  const TControl& name = Find("edtName");
  if (name.Text().empty()) return {"An action list needs a name", &name};
  const bool isTaken = std::ranges::any_of(FOthers, [&](const PTarget& other) { return Text::Same(other->GetListName(), name.Text()); });
  if (isTaken) return {"There is an action list \"" + name.Text() + "\" already", &name};
  const TProblem problem = ProblemOfParameters();
  return problem.Text.empty() ? ProblemOfNeeded() : problem;
}

TPage::TProblem TListForm::ProblemOfParameters() {
  const TControl& parameters = Find("gridParameters");
  for (const auto& row : parameters.Rows) {
    const std::string parameter = CellOf(row, kName);
    if (parameter.empty() && CellOf(row, kDefault).empty()) continue;
    if (parameter.empty()) return {"A parameter needs a name", &parameters};
    const bool isAsBefore = std::ranges::find(parameters.ReadRows, row) != parameters.ReadRows.end();
    const std::string wrongValue = isAsBefore ? "" : ProblemOfValue(TypeCalled(CellOf(row, kType)), CellOf(row, kDefault));
    if (!wrongValue.empty()) return {parameter + ": " + wrongValue, &parameters};
    if (Text::Same(parameter, CellOf(row, kOldName))) continue;
    const std::string problem = ProblemOfNewName(*FList->GetParameters(), parameter);
    if (!problem.empty()) return {problem, &parameters};
    if (std::ranges::count_if(parameters.Rows, [&](const auto& other) { return Text::Same(CellOf(other, kName), parameter); }) > 1)
      return {"There are two parameters \"" + parameter + "\"", &parameters};
  }
  return {};
}

TPage::TProblem TListForm::ProblemOfNeeded() {
  const TControl& before = Find("gridBefore");
  auto lists = FList->GetRootAction()->GetProject()->GetActionLists();
  for (const auto& row : before.Rows) {
    const PTarget other = CellOf(row, kOn).empty() ? nullptr : ListCalled(CellOf(row, kList));
    if (!other || std::ranges::find(before.ReadRows, row) != before.ReadRows.end()) continue;
    try {
      if (TTargetDependencyResolver::TargetIsDependentOf(*FList, *other, *lists))
        return {"\"" + other->GetListName() + "\" itself needs this list first", &before};
    } catch (const Exception&) {
      // What is wrong with other lists stands among the problems.
    }
  }
  return {};
}

std::vector<std::string> TListForm::Store() {
  std::vector<std::string> left;
  if (Find("gridParameters").IsChanged()) left = StoreParameters();
  const std::string name = Find("edtName").Text();
  if (name != FList->GetListName()) RenameList(FList->GetRootAction()->GetProject(), FList, name);
  if (Find("gridBefore").IsChanged()) StoreNeeded();
  return left;
}

std::vector<std::string> TListForm::StoreParameters() {
  TRows rows = Find("gridParameters").Rows;
  std::erase_if(rows, [](const auto& row) { return CellOf(row, kName).empty(); });
  auto nameBefore = [](const auto& row) { return CellOf(row, kOldName).empty() ? row[kName] : row[kOldName]; };
  auto parameters = FList->GetParameters();
  for (const auto& parameter : parameters->ToList()) {
    const std::string name = parameter->GetName();
    if (std::ranges::none_of(rows, [&](const auto& row) { return Text::Same(nameBefore(row), name); })) parameters->RemoveParam(parameter);
  }
  for (const auto& row : rows) {
    auto parameter = parameters->GetParamByName(nameBefore(row));
    if (!parameter) {
      parameter = parameters->AddNewParameter(row[kName]);
      const auto last = InOrder(*parameters).back();  // without a number they stand in the order of their names
      if (last != parameter) parameter->SetDisplayOrder(last->GetDisplayOrder() + 1);
    }
    const auto type = std::ranges::find(kTypes, CellOf(row, kType));
    parameter->SetParamType(type == kTypes.end() ? TTargetParamType::paString : TTargetParamType(type - kTypes.begin()));
    parameter->SetDefaultValue(CellOf(row, kDefault));
  }
  std::vector<std::string> left;
  for (const auto& row : rows) {
    if (nameBefore(row) == row[kName]) continue;
    const std::vector<std::string> places = RenameParameter(FList->GetRootAction()->GetProject(), FList, nameBefore(row), row[kName]);
    left.insert(left.end(), places.begin(), places.end());
  }
  StoreOrder(rows);
  return left;
}

// From the first that has moved on they exchange their numbers. Those with the same one would stand in the order of their names.
void TListForm::StoreOrder(const TRows& rows) {
  const auto before = InOrder(*FList->GetParameters());
  std::vector<int> numbers;
  for (const auto& parameter : before) numbers.push_back(parameter->GetDisplayOrder());
  bool hasMoved = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    const auto parameter = FList->GetParameters()->GetParamByName(rows[i][kName]);
    if (!(hasMoved |= parameter != before[i])) continue;
    if (i > 0) numbers[i] = std::max(numbers[i], numbers[i - 1] + 1);
    parameter->SetDisplayOrder(numbers[i]);
  }
}

void TListForm::StoreNeeded() {
  auto dependencies = FList->GetDependencies();
  dependencies->Clear();
  for (std::vector<std::string> row : Find("gridBefore").Rows) {
    TNeeded& needed = NeededIn(row);
    const PTarget other = row[kList] == needed.List ? nullptr : ListCalled(row[kList]);
    if (!needed.Stored && !other) continue;  // none was chosen
    if (!needed.Stored) needed.Stored = New<TTargetDependency>();
    if (other) needed.Stored->SetTargetID(other->GetTargetID());
    needed.Stored->SetEnabled(row[kOn] == "1");
    needed.Stored->SetResetDependencyChain(row[kAgain] == "1");
    if (needed.Values != RowsOfValues(*needed.Stored->GetParams())) needed.Stored->SetParams(ValuesOfRows(needed.Values, nullptr, {}));
    dependencies->AddChildObject(needed.Stored);
  }
}

// ---- The project itself ----------------------------------------------------------------------------------------------------------------

namespace {

std::string WithoutLastBreak(std::string script) {
  if (script.ends_with("\r\n")) script.resize(script.size() - 2);
  return script;
}

}  // namespace

std::string EditPasswordOf(const PProject& project) {
  try {
    return project->GetEditPassword();
  } catch (const Exception&) {  // written by hand: nobody knows it
    return {};
  }
}

TProjectForm::TProjectForm(const PProject& project, const std::string& language) : TForm("Project settings"), FProject(project) {
  Edit("edtName", "Name", "Name");
  Edit("edtAuthor", "Author", "ProjectAuthor").Beside();
  Memo("memNotes", "Notes", "ProjectNotes");
  Heading("Protection");
  DropDown("cboCipher", "Secrets are stored with", "")
      .WithItems({"Blowfish", "AES-256"})
      .WithHint("AES-256 is the stronger one. A change stores all secrets of the project anew.");
  Password("edtPassword", "The editor asks for this password before the first change", "").Beside();
  Password("edtAgain", "The same password once more", "");
  Note("lblSlips", "The password only guards against slips: the file is text, which anybody can read and change.");
  Heading("Functions that all event scripts share");
  TControl& languages = DropDown("cboLanguage", "Language", "").WithItems(TCoreScripting::Provider().GetLanguages());
  Memo("memScript", "", "")
      .Code(8)
      .WithHint("Scripts of the same language can call them, conditions can't. Errors speak of the Project Global Script.");
  Note("lblFault", "");
  for (int i = 0; i < project->GetProjectGlobalScriptCount(); ++i) {
    const auto script = project->GetProjectGlobalScript(i);
    const std::string& known = script->GetScriptLanguage();
    if (!FStoredScripts.emplace(known, WithoutLastBreak(script->GetScript())).second || script->GetScript().empty()) continue;
    if (std::ranges::none_of(languages.Items, [&](const std::string& item) { return Text::Same(item, known); }))
      languages.Items.push_back(known);
    if (languages.Value.ToText().empty()) languages.Value = known;
  }
  if (languages.Value.ToText().empty()) languages.Value = "JavaScript";  // as new event scripts have it
  if (!language.empty()) languages.Value = language;
  FScripts = FStoredScripts;
  Find("cboCipher").Value = int(project->GetCryptoAlgorithm());
  Find("edtPassword").Value = EditPasswordOf(project);
  Read(*project->AsSerializable());
  Find("memScript").SetUnchanged();
}

TPage::TProblem TProjectForm::Validate() {
  const TControl& again = Find("edtAgain");  // a slip that nobody sees would lock its owner out
  if (!again.Visible || again.Text() == Find("edtPassword").Text()) return {};
  return {"The two passwords differ", &again};
}

void TProjectForm::Rules(const TControl* changed) {
  const TControl& password = Find("edtPassword");
  Find("edtAgain").Visible = password.IsChanged() && !password.Text().empty();
  TControl& script = Find("memScript");
  const std::string language = Find("cboLanguage").Text();
  script.Language = language;
  if (changed == &script) FScripts[language] = script.Text();
  else script.Value = FScripts[language];
  if (changed == &script || (changed && changed->Name == "cboLanguage"))
    Host().Later("fault", 700, [this] {
      Find("lblFault").Caption = ReadSharedFunctions(Find("cboLanguage").Text(), Find("memScript").Text()).Error;
    });  // not while somebody types
}

void TProjectForm::Store() {
  if (Find("edtPassword").IsChanged()) FProject->SetEditPassword(Find("edtPassword").Text());
  if (Find("cboCipher").IsChanged()) FProject->SetCryptoAlgorithm(TCryptoAlgorithm(Find("cboCipher").Index()));
  Write(*FProject->AsSerializable());
  for (const auto& [language, script] : FScripts) {
    const auto stored = FStoredScripts.find(language);
    if (script != (stored == FStoredScripts.end() ? "" : stored->second)) FProject->GetProjectGlobalScript(language)->SetScript(script);
  }
}

TPasswordForm::TPasswordForm(std::string password) : TForm("Password"), FPassword(std::move(password)) {
  Note("lblWhy", "This project asks for a password before it is changed.");
  Password("edtPassword", "Password", "");
}

TPage::TProblem TPasswordForm::Validate() {
  const TControl& field = Find("edtPassword");
  if (field.Text() == FPassword) return {};
  return {"This is not the password", &field};
}

}  // namespace Brantex
