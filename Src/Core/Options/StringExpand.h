#pragma once
#include <string>

#include "Core/Variables/Interfaces.h"
#include "Platform/Strings.h"

namespace Brantex {

// Expands texts where no project is at hand, as in settings: with the system's variables first and those of the environment behind them.
class TOptionStringExpand {
 public:
  std::string ExpandString(const std::string& text, bool raiseExceptions) const;
  std::string ExpandStringWithDefaultValues(const std::string& text, bool raiseExceptions) const;

  // Adds the names of the variables, "name=type" when asked for. `updatableOnly` leaves out macros and all whose scope is not in the set; an empty set
  // stands for every scope but the system's.
  void GetVariablesList(TStrings& list, bool updatableOnly, TVariableScopes updatableScopes = {}, bool includeTypeInfo = false,
                        TVariableTypes typeFilter = {}) const;
  void GetVariablesNameDefaultValuePairs(TStrings& list) const;  // replaces the list by "name=default", sorted
};

}  // namespace Brantex
