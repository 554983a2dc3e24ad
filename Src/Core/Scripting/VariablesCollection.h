#pragma once
#include "Core/Variables/Interfaces.h"
#include "Platform/Object.h"

namespace Brantex {

// The variables that an action sees as the members of one object, beside GetVariable(name), GetVariableByIndex(index), which gives a name,
// and GetCount(). Scripts know it as "CVVariables".
class TMwVariablesScriptObject : public TObject, public IDispatch {
 public:
  explicit TMwVariablesScriptObject(PVariableNameSpace nameSpace) : FNameSpace(std::move(nameSpace)) {}
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override;

 private:
  const PVariableNameSpace FNameSpace;
  std::vector<std::string> FUsedNames;  // by id
  std::vector<std::string> FNames;      // by index
};

}  // namespace Brantex
