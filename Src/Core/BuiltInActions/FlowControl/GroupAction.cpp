#include "Core/BuiltInActions/FlowControl/GroupAction.h"

#include "Core/Variables/AntiRecursion.h"

namespace Brantex {

void TGroupAction::Init() {
  FVariables = New<TVariableNamespace>();
  FVariables->SetName("Local");
  FVariables->SetNameSpaceScope(TVariableScope::vtLocal);
  TMwAction::Init();
}

void TGroupAction::GetChildren(const TSerializeChildProc& proc) {
  FVariables->GetChildren(proc);
  TMwAction::GetChildren(proc);
}

void TGroupAction::AddChildObject(const TSerializable& child) {
  if (auto variable = Supports<IVariable>(child)) FVariables->AddVariable(variable);
  else TMwAction::AddChildObject(child);
}

void TGroupAction::SetParent(const PAction& value) {
  TMwAction::SetParent(value);
  UpdateNamespaceParent();
}

void TGroupAction::UpdateNamespaceParent() {
  PAction parent = GetParent();
  FVariables->SetParentNamespace(parent ? parent->GetVariableNameSpace() : nullptr);
}

std::shared_ptr<TStrings> TGroupAction::GetDefinedVariables() {
  auto names = New<TStrings>();
  for (const PVariable& variable : FVariables->Variables()) names->Add(variable->GetName());
  return names;
}

void TGroupAction::ResetLocalVariablesEx(bool raiseExceptions) {
  TVariableAntiRecursion guard;
  try {
    FVariables->ResetVariables(ExpandExpressionFunc(), guard, raiseExceptions, {}, true);
  } catch (const Exception&) {
    if (raiseExceptions) throw;  // otherwise the group's run tells
  }
}

void TGroupAction::DoInternalSearch(const TSearchTestStringFunc& test, const TSearchRegisterResultProc& registerResult) {
  for (const PVariable& variable : FVariables->Variables()) {
    const std::string name = variable->GetName(), value = variable->GetDefaultValue();
    if (test(name)) registerResult("Variable.Name", name);
    if (test(value)) registerResult("Variable: " + name + ".DefaultValue", value);
  }
}

void TGroupAction::DoInternalReplace(const std::string& propertyPath, const std::string& searchText, const std::string& replaceText,
                                     bool ignoreCase) {
  const size_t dot = propertyPath.find('.');
  if (dot == propertyPath.npos || Text::Find(propertyPath.substr(0, dot), "LocalVariable") == std::string::npos ||
      Text::Find(propertyPath, "DefaultValue", dot) == std::string::npos) {
    return;
  }
  for (const PVariable& variable : FVariables->Variables()) {
    const std::string value = variable->GetDefaultValue();
    if (ignoreCase ? Text::Same(value, searchText) : value == searchText) variable->SetDefaultValue(replaceText);
  }
}

// clang-format off
const TClass& TGroupAction::Class() {
  static const TClass& info = Describe<TGroupAction, TMwAction>("TGroupAction").StoredAs("action.group")
      .Title("Action Group", "section").OftenUsed().HelpPage(508, "ActionGroup.html")
      .Summary("Keeps actions together. It may have variables of its own. Its script AfterAction runs before them.")
      .Sample(R"(action.group
begin
  description = "What these actions do together"
  variable
  begin
    name = ONLYHERE
    defaultvalue = "..."
  end
  action.variable.set
  begin
    variablename = ONLYHERE
    newvalue = "..."
  end
end)");
  return info;
}

}  // namespace Brantex
