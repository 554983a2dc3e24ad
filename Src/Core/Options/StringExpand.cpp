/*
 * Expands variables in settings texts and lists the variables by name. A call that needs variables
 * builds its own pair of namespaces, in which the system's look to the environment's as their
 * parent, so calls share no namespace with each other.
 */
#include "Core/Options/StringExpand.h"

#include "Core/Variables/ExpressionExpander.h"
#include "Core/Variables/GlobalNamespaceManager.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {
namespace {

// Clones of the templates, which runs and packages may change meanwhile.
struct TVariables {
  TVariables() {
    auto& templates = TCoreGlobalVariableNamespaceManager::Service();
    Environment = templates.GetEnvironmentVariableNamespace()->ThreadSafeClone();
    System = templates.GetSystemVariableNamespace()->ThreadSafeClone();
    // The parent is set on the clone, so the shared template keeps its own.
    System->SetParentNamespace(Environment);
  }
  PVariableNameSpace Environment, System;
};

}  // namespace

std::string TOptionStringExpand::ExpandString(const std::string& text, bool raiseExceptions) const {
  // An empty text is returned before any variables are cloned.
  return text.empty() ? text : TExpressionExpander::ExpandExpression(nullptr, TVariables().System, text, raiseExceptions);
}

std::string TOptionStringExpand::ExpandStringWithDefaultValues(const std::string& text, bool raiseExceptions) const {
  return text.empty() ? text : TExpressionExpander::ExpandExpressionDefault(nullptr, TVariables().System, text, raiseExceptions);
}

void TOptionStringExpand::GetVariablesList(TStrings& list, bool updatableOnly, TVariableScopes updatableScopes, bool includeTypeInfo,
                                           TVariableTypes typeFilter) const {
  using enum TVariableScope;
  if (updatableScopes.Empty()) updatableScopes = {vtLocal, vtParameters, vtProject, vtEnvironment};
  TVariables variables;
  for (const PVariable& variable : variables.System->AllVariables()) {
    TVariableType type = variable->GetVariableType();
    if (!typeFilter.Empty() && !typeFilter.Has(type)) continue;
    // A macro is left out here whatever its scope; without updatableOnly neither test applies.
    if (updatableOnly && (variable->GetIsMacro() || !updatableScopes.Has(variable->GetVariableScope()))) continue;
    list.Add(variable->GetName() + (includeTypeInfo ? "=" + EnumName(type) : ""));
  }
}

void TOptionStringExpand::GetVariablesNameDefaultValuePairs(TStrings& list) const {
  // The pairs are gathered in a sorted list of their own, where a repeated pair is dropped, and
  // then replace what the caller had.
  TStrings pairs;
  pairs.SetSorted(true);
  pairs.AllowDuplicates = false;
  TVariables variables;
  for (const PVariable& variable : variables.System->AllVariables()) pairs.Add(variable->GetName() + "=" + variable->GetDefaultValue());
  list.Assign(pairs);
}

}  // namespace Brantex
