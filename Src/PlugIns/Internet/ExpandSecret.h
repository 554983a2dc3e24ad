#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// As TMwAction::TryExpandExpression, for a password, token or key: no line of the log shows it, not even when its expression is wrong.
bool TryExpandSecret(TMwAction& action, const std::string& propertyName, const std::string& value, std::string& secret, bool failIfBlank);

}  // namespace Brantex
