#pragma once
#include "Core/Interfaces.h"
#include "Core/Variables/Namespace.h"
#include "Core/Variables/Variable.h"

namespace Brantex {

// One parameter of an action list: a variable that the caller fills before the list runs.
class TTargetParameter : public TCustomVariable {
 public:
  CORVANE_CLASS(TTargetParameter)
  void Init() override;
  TTargetParamType GetParamType() const { return FParamType; }
  void SetParamType(TTargetParamType value);  // also makes the variable one of that type
  std::string GetReturnValueToVariable() const { return FReturnValueTo; }
  void SetReturnValueToVariable(const std::string& value) { FReturnValueTo = value; }
  int GetDisplayOrder() const { return FDisplayOrder; }
  void SetDisplayOrder(int value) { FDisplayOrder = value; }

  void SetVariableScope(TVariableScope) override { TCustomVariable::SetVariableScope(TVariableScope::vtParameters); }
  PVariable Clone() override;

 private:
  TTargetParamType FParamType = TTargetParamType::paString;
  std::string FReturnValueTo;
  int FDisplayOrder = 0;
};

// The parameters of an action list: the variables that its actions see first, below those of the project.
class TTargetParametersCollection : public TVariableNamespace {
 public:
  CORVANE_CLASS(TTargetParametersCollection)
  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  std::shared_ptr<TTargetParameter> AddNewParameter(const std::string& name);
  void AddExistingParameter(const std::shared_ptr<TTargetParameter>& value);
  void RemoveParam(const std::shared_ptr<TTargetParameter>& value);
  std::shared_ptr<TTargetParameter> GetParamByName(const std::string& name);  // null when there is none
  std::vector<std::shared_ptr<TTargetParameter>> ToList();
  std::shared_ptr<TTargetParametersCollection> Clone();

 protected:
  PVariableNameSpace DoThreadSafeClone() override { return Clone(); }
};

}  // namespace Brantex
