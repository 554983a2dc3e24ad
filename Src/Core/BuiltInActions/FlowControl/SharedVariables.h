#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// The variables that more than one branch of a parallel group gives the values of a loop or the results of an action, also in lists that it calls.
// What branches only count or add to is meant to be shared.
std::vector<std::string> VariablesOfSeveralBranches(TMwAction& group);
std::string SeveralBranchesText(const std::string& variable);

bool SetsVariable(const TProperty& property);                       // it names a variable that gets a value
bool SetsVariable(TMwAction& action, const std::string& variable);  // the action, or one below it

}  // namespace Brantex
