#pragma once
#include "Core/Variables/Namespace.h"

namespace Brantex {

// A project's own variables. While an including project runs it with shared variables, proxies of the host's stand among them or in their
// place; files never hold those, but the variables that they displaced.
class TProjectVariables : public TVariableNamespace {
 public:
  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  PVariable InsertProxyOf(const PVariable& variable, TVariableScope overrideScope) override;
  void RemoveVariable(const std::string& variableName) override;
  void Clear() override;

 private:
  std::mutex FDisplacedLock;
  std::map<std::string, PVariable, Text::LessNoCase> FDisplaced;
};

}  // namespace Brantex
