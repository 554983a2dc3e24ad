#pragma once
#include "Core/Variables/Interfaces.h"
#include "Platform/ClassTable.h"

namespace Brantex {

// The variables that an action sees as the members of one object, beside the methods of its table. Scripts know it as "CVVariables".
class TMwVariablesScriptObject : public TObject, public IDispatch {
 public:
  CORVANE_CLASS(TMwVariablesScriptObject)
  explicit TMwVariablesScriptObject(PVariableNameSpace nameSpace) : FNameSpace(std::move(nameSpace)) {}
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override;

 protected:
  void SetVariable(const std::string& name, const TVariant& value);
  const PVariableNameSpace FNameSpace;

 private:
  TVariant GetVariable(const std::string& name);
  std::string GetVariableByIndex(int index);
  int GetCount() { return int(FNames.size()); }
  void CheckDefined(const std::string& name) const;
  std::vector<std::string> FUsedNames;  // by id
  std::vector<std::string> FNames;      // by index
};

// The same for a language in which an assignment alone makes a new variable.
class TScriptVariablesAccess : public TMwVariablesScriptObject {
 public:
  CORVANE_CLASS(TScriptVariablesAccess)
  using TMwVariablesScriptObject::TMwVariablesScriptObject;

 private:
  void SetVariable(const std::string& name, const TVariant& value) { TMwVariablesScriptObject::SetVariable(name, value); }
  std::string GetVariableList();
};

}  // namespace Brantex
