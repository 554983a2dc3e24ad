#pragma once
#include <string_view>

#include "Core/Variables/Interfaces.h"

namespace Brantex {

// The templates of the two upper levels of every run: the environment that the program was started with, and the system's own variables. Runs work on
// clones; action packages add variables to the templates while they are loaded.
class TGlobalVariablesNamespaceManager {
 public:
  TGlobalVariablesNamespaceManager();

  PVariableNameSpace GetSystemVariableNamespace() const { return FSystemVariables; }
  PVariableNameSpace GetEnvironmentVariableNamespace() const { return FEnvironmentVariables; }
  // Replaces the variables of a namespace by clones of the templates.
  void ReloadEnvironmentVariables(const PVariableNameSpace& variableNameSpace);
  void ReloadSystemVariables(const PVariableNameSpace& variableNameSpace);

 private:
  void AddEnvironmentVariables();
  void AddSystemVariables();

  PVariableNameSpace FSystemVariables, FEnvironmentVariables;
};

namespace TCoreGlobalVariableNamespaceManager {
TGlobalVariablesNamespaceManager& Service();  // made by the first call
}

bool IsProtectedVariable(std::string_view name);  // the system's own, which users should not write
bool IsSetByRuns(std::string_view name);          // those of the system that count errors or say how a run was started
bool IsReservedWord(std::string_view name);       // names of namespaces

}  // namespace Brantex
