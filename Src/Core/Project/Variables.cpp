#include "Core/Project/Variables.h"

namespace Brantex {

void TProjectVariables::Init() {
  TVariableNamespace::Init();
  SetName("Project");
  SetNameSpaceScope(TVariableScope::vtProject);
}

void TProjectVariables::GetChildren(const TSerializeChildProc& proc) {
  std::map<std::string, PVariable, Text::LessNoCase> stored;
  {
    std::lock_guard lock(FDisplacedLock);
    stored = FDisplaced;
  }
  for (const PVariable& variable : Variables()) {
    if (!variable->GetIsProxy()) stored[variable->GetName()] = variable;
  }
  for (auto& [name, variable] : stored) proc(Supports<TSerializableObject>(variable));
}

PVariable TProjectVariables::InsertProxyOf(const PVariable& variable, TVariableScope overrideScope) {
  PVariable displaced = TVariableNamespace::InsertProxyOf(variable, overrideScope);
  if (displaced && !displaced->GetIsProxy()) {
    std::lock_guard lock(FDisplacedLock);
    FDisplaced[displaced->GetName()] = displaced;
  }
  return displaced;
}

void TProjectVariables::RemoveVariable(const std::string& variableName) {
  TVariableNamespace::RemoveVariable(variableName);
  std::lock_guard lock(FDisplacedLock);
  FDisplaced.erase(variableName);
}

void TProjectVariables::Clear() {
  TVariableNamespace::Clear();
  std::lock_guard lock(FDisplacedLock);
  FDisplaced.clear();
}

}  // namespace Brantex
