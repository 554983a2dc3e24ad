#pragma once
#include "Core/Interfaces.h"
#include "Core/Variables/Namespace.h"
#include "Core/Variables/Variable.h"

namespace Brantex {

// One parameter of an action list: a variable that the caller fills before the list runs.
class TTargetParameter : public TCustomVariable, public ITargetParameter {
 public:
  CORVANE_CLASS(TTargetParameter)
  void Init() override;
  PVariable AsVariable() override { return Self<TTargetParameter>(); }
  TTargetParamType GetParamType() const override { return FParamType; }
  void SetParamType(TTargetParamType value) override;  // also makes the variable one of that type
  std::string GetReturnValueToVariable() const override { return FReturnValueTo; }
  void SetReturnValueToVariable(const std::string& value) override { FReturnValueTo = value; }
  int GetDisplayOrder() const override { return FDisplayOrder; }
  void SetDisplayOrder(int value) override { FDisplayOrder = value; }

  void SetVariableScope(TVariableScope) override { TCustomVariable::SetVariableScope(TVariableScope::vtParameters); }
  PVariable Clone() override;

 private:
  TTargetParamType FParamType = TTargetParamType::paString;
  std::string FReturnValueTo;
  int FDisplayOrder = 0;
};

// The parameters of an action list: the variables that its actions see first, below those of the project.
class TTargetParametersCollection : public TVariableNamespace, public ITargetParametersCollection {
 public:
  CORVANE_CLASS(TTargetParametersCollection)
  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  PVariableNameSpace AsNameSpace() override { return Self<TTargetParametersCollection>(); }
  std::shared_ptr<ITargetParameter> AddNewParameter(const std::string& name) override;
  void AddExistingParameter(const std::shared_ptr<ITargetParameter>& value) override;
  void RemoveParam(const std::shared_ptr<ITargetParameter>& value) override;
  std::shared_ptr<ITargetParameter> GetParamByName(const std::string& name) override;
  std::vector<std::shared_ptr<ITargetParameter>> ToList() override;
  std::shared_ptr<ITargetParametersCollection> Clone() override;

 protected:
  PVariableNameSpace DoThreadSafeClone() override { return Clone()->AsNameSpace(); }
};

}  // namespace Brantex
