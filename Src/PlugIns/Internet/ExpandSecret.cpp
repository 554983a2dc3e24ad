#include "PlugIns/Internet/ExpandSecret.h"

namespace Brantex {

bool TryExpandSecret(TMwAction& action, const std::string& propertyName, const std::string& value, std::string& secret, bool failIfBlank) {
  try {
    secret = action.ExpandExpression(value, true);
  } catch (const std::exception&) {  // whose reason would quote it
    return action.LogError("Error expanding " + propertyName + " : It holds an expression that is not valid."), false;
  }
  if (failIfBlank && secret.empty()) return action.LogError(propertyName + " is empty"), false;
  if (!secret.empty()) action.KeepSecret(secret);
  return true;
}

}  // namespace Brantex
