#include "Core/Actions/System/CredentialActions.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Credentials.h"
#include "Core/Validation.h"

namespace Brantex {
namespace {

TCredentialType StoredType(TWinCredentialType type) { return TCredentialType(int(type) + 1); }

bool CheckRequired(TMwActionValidationError& error, std::initializer_list<std::pair<const char*, const std::string*>> values) {
  bool result = true;
  for (const auto& [name, value] : values) {
    if (!value->empty()) continue;
    error.AddError(name, std::string(name) + " is required");
    result = false;
  }
  return result;
}

}  // namespace

// ---- Write -----------------------------------------------------------------------------------------------------------------------------

bool TWindowsCredentialWriteAction::Execute() {
  TCredential credential{.CredentialType = StoredType(CredentialType)};
  if (!TryExpandExpression("ApplicationName", Application, credential.ApplicationName, true) ||
      !TryExpandExpression("UserName", UserName, credential.UserName, true) || !TryExpandSecret(*this, "Secret", Secret, credential.Secret)) {
    return false;
  }
  try {
    TCredentialManager::WriteCredential(credential, TCredentialPersistence(int(Persistence) + 1));
  } catch (const Exception& e) {
    LogError(e.Message());
    return false;
  }
  LogSuccess("Wrote credentials for [" + credential.ApplicationName + "] to credential manager");
  return true;
}

bool TWindowsCredentialWriteAction::Validate(TMwActionValidationError& error) {
  return CheckRequired(error, {{"Application", &Application}, {"UserName", &UserName}, {"Secret", &Secret}});
}

const TClass& TWindowsCredentialWriteAction::Class() {
  using T = TWindowsCredentialWriteAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialWriteAction")
      .StoredAs("action.windows.cred.write")
      .Published<&T::Application>("Application")
      .Published<&T::UserName>("UserName")
      .Published<&T::Secret>("Secret").Encrypted()
      .Published<&T::CredentialType>("CredentialType")
      .Published<&T::Persistence>("Persistence");
  return info;
}

// ---- Read ------------------------------------------------------------------------------------------------------------------------------

bool TWindowsCredentialReadAction::Execute() {
  std::string application, userNameVariable, secretVariable;
  if (!TryExpandExpression("ApplicationName", Application, application, true) ||
      !TryExpandExpression("UserNameVariable", UserNameVariable, userNameVariable, true) ||
      !TryExpandExpression("SecretVariable", SecretVariable, secretVariable, true)) {
    return false;
  }
  for (const std::string& name : {userNameVariable, secretVariable}) {
    if (IsVariableDefined(name)) continue;
    LogError("Variable not defined : " + name);
    return false;
  }
  try {
    const auto credential = TCredentialManager::ReadCredential(application, StoredType(CredentialType));
    if (!credential) return false;
    KeepSecret(credential->Secret);
    SetVariable(userNameVariable, credential->UserName);
    SetVariable(secretVariable, credential->Secret);
  } catch (const Exception& e) {
    LogError(e.Message());
    return false;
  }
  LogSuccess("Credential retrevied : " + application);
  return true;
}

bool TWindowsCredentialReadAction::Validate(TMwActionValidationError& error) {
  return CheckRequired(error,
                       {{"Application", &Application}, {"UserNameVariable", &UserNameVariable}, {"SecretVariable", &SecretVariable}});
}

const TClass& TWindowsCredentialReadAction::Class() {
  using T = TWindowsCredentialReadAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialReadAction")
      .StoredAs("action.windows.cred.read")
      .Published<&T::Application>("Application")
      .Published<&T::UserNameVariable>("UserNameVariable")
      .Published<&T::SecretVariable>("SecretVariable")
      .Published<&T::CredentialType>("CredentialType");
  return info;
}

// ---- Delete ----------------------------------------------------------------------------------------------------------------------------

bool TWindowsCredentialDeleteAction::Execute() {
  std::string application;
  if (!TryExpandExpression("ApplicationName", Application, application, true)) return false;
  try {
    TCredentialManager::DeleteCredential(application, StoredType(CredentialType));
  } catch (const Exception& e) {
    LogError(e.Message());
    return false;
  }
  LogSuccess("Deleted credentials for [" + application + "] from credential manager");
  return true;
}

bool TWindowsCredentialDeleteAction::Validate(TMwActionValidationError& error) {
  return CheckRequired(error, {{"Application", &Application}});
}

const TClass& TWindowsCredentialDeleteAction::Class() {
  using T = TWindowsCredentialDeleteAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialDeleteAction")
      .StoredAs("action.windows.cred.delete")
      .Published<&T::Application>("Application")
      .Published<&T::CredentialType>("CredentialType");
  return info;
}

}  // namespace Brantex
