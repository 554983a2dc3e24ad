#pragma once
#include "Core/Actions/Base.h"
#include "Platform/Environment.h"

namespace Brantex {

// The environment as an action sees it, and the programs that it starts: what the process was given, what the run has changed in the Environment
// namespace, and the values of variables in sight that are made for programs. A variable that a script changes here is changed where it lives.
std::shared_ptr<Environment::IView> NewActionEnvironment(const PAction& action);

// Which variables programs of this action get that those of other parallel branches don't; empty: all branches around it have the same.
std::string VariablesOfBranch(TMwAction& action);

}  // namespace Brantex
