#include "Core/Scripting/VariablesCollection.h"

#include "Core/Scripting/DispatchWrapper.h"
#include "Core/Variables/ScriptValues.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {
namespace {

enum { GetVariable = 1, GetVariableByIndex, GetCount, FirstVariable = 1000 };

}  // namespace

int TMwVariablesScriptObject::GetIDOfName(std::string_view name) {
  if (Text::Same(name, "GetVariable")) return GetVariable;
  if (bool counts = Text::Same(name, "GetCount"); counts || Text::Same(name, "GetVariableByIndex")) {
    FNames = MemberNames();
    return counts ? GetCount : GetVariableByIndex;
  }
  auto used = std::find_if(FUsedNames.begin(), FUsedNames.end(), [&](const std::string& n) { return Text::Same(n, name); });
  if (used != FUsedNames.end()) return FirstVariable + int(used - FUsedNames.begin());
  if (!FNameSpace || !FNameSpace->IsVariableDefined(std::string(name))) return -1;
  FUsedNames.emplace_back(name);
  return FirstVariable + int(FUsedNames.size()) - 1;
}

TVariant TMwVariablesScriptObject::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  if (id == 0) throw EDispatchError(EDispatchError::MemberNotFound);
  if (id < FirstVariable && kind == TInvokeKind::Put) throw EDispatchError(EDispatchError::Failed);
  if (id == GetCount) return int(FNames.size());
  if (id < FirstVariable && arguments.size() != 1) throw EDispatchError(EDispatchError::BadParamCount);
  if (id == GetVariableByIndex) {
    int index = arguments[0].ToInt();
    if (index < 0 || size_t(index) >= FNames.size()) throw EDispatchError(EDispatchError::BadIndex);
    return FNames[size_t(index)];
  }
  std::string name = id == GetVariable ? arguments[0].ToText() : FUsedNames.at(size_t(id - FirstVariable));
  if (!FNameSpace || !FNameSpace->IsVariableDefined(name))
    throw EDispatchError(EDispatchError::UnknownName, "Variable " + name + " is not defined");
  if (kind != TInvokeKind::Put) return WrapForScript(GetForScript(*FNameSpace, name));
  SetFromScript(*FNameSpace, name, UnwrapFromScript(arguments.back()));
  return {};
}

TMemberKind TMwVariablesScriptObject::MemberKind(int id) {
  return id != 0 && id < FirstVariable ? TMemberKind::Method : TMemberKind::Value;
}

std::vector<std::string> TMwVariablesScriptObject::MemberNames() {
  std::vector<std::string> names;
  if (!FNameSpace) return names;
  for (const PVariable& variable :
       FNameSpace->AllVariables({TVariableScope::vtLocal, TVariableScope::vtParameters, TVariableScope::vtProject})) {
    names.push_back(variable->GetName());
  }
  return names;
}

}  // namespace Brantex
