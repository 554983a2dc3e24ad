#include "Core/BuiltInActions/System/CredentialActions.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Utils/Credentials.h"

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
  if (!Expand("ApplicationName", Application, credential.ApplicationName) || !Expand("UserName", UserName, credential.UserName) ||
      !Expand("Secret", Secret, credential.Secret)) {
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

// clang-format off
const TClass& TWindowsCredentialWriteAction::Class() {
  using T = TWindowsCredentialWriteAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialWriteAction")
      .Title("Windows Cred Manager Write", "credentials write windows password").HelpPage(50100)
      .StoredAs("action.windows.cred.write")
      .Summary("Keeps a user name and a secret in the credential store of the user who runs the project.")
      .Sample(R"(action.windows.cred.write
begin
  application = "backup server"
  username = me
end)", R"(It needs a secret, too: "corvane encrypt Build.cvp5 action.windows.cred.write.secret" makes its line.)")
      .Published<&T::Application>("Application").Help("Any name by which the entry is known, such as backup server")
      .Published<&T::UserName>("UserName").Help("The user name to keep")
      .Published<&T::Secret>("Secret").Encrypted()
          .Help("The secret. corvane encrypt makes this line, also for a variable such as %PASSWORD%")
      .Published<&T::CredentialType>("CredentialType").Help("The type of the entry; another type is another entry")
      .Published<&T::Persistence>("Persistence")
          .Help("How long it is kept");
  return info;
}
// clang-format on

// ---- Read ------------------------------------------------------------------------------------------------------------------------------

bool TWindowsCredentialReadAction::Execute() {
  std::string application, userNameVariable, secretVariable;
  if (!Expand("ApplicationName", Application, application) || !Expand("UserNameVariable", UserNameVariable, userNameVariable) ||
      !Expand("SecretVariable", SecretVariable, secretVariable)) {
    return false;
  }
  for (const std::string& name : {userNameVariable, secretVariable}) {
    if (IsVariableDefined(name)) continue;
    LogError("Variable not defined : " + name);
    return false;
  }
  try {
    const auto credential = TCredentialManager::ReadCredential(application, StoredType(CredentialType));
    if (!credential) return LogError("There is no credential \"" + application + "\"."), false;
    KeepSecret(credential->Secret);
    SetVariable(userNameVariable, credential->UserName);
    SetVariable(secretVariable, credential->Secret);
  } catch (const Exception& e) {
    LogError(e.Message());
    return false;
  }
  LogSuccess("Credential retrieved : " + application);
  return true;
}

bool TWindowsCredentialReadAction::Validate(TMwActionValidationError& error) {
  return CheckRequired(error,
                       {{"Application", &Application}, {"UserNameVariable", &UserNameVariable}, {"SecretVariable", &SecretVariable}});
}

// clang-format off
const TClass& TWindowsCredentialReadAction::Class() {
  using T = TWindowsCredentialReadAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialReadAction")
      .Title("Windows Cred Manager Read", "credentials read windows password").HelpPage(50101)
      .StoredAs("action.windows.cred.read")
      .Summary("Reads a user name and a secret from the credential store of the user.")
      .Published<&T::Application>("Application").Help("Any name by which the entry is known, such as backup server")
      .Published<&T::UserNameVariable>("UserNameVariable").Help("Gets the user name")
      .Published<&T::SecretVariable>("SecretVariable").Help("Gets the secret: a password variable")
      .Published<&T::CredentialType>("CredentialType").Help("The type of the entry; another type is another entry");
  return info;
}
// clang-format on

// ---- Delete ----------------------------------------------------------------------------------------------------------------------------

bool TWindowsCredentialDeleteAction::Execute() {
  std::string application;
  if (!Expand("ApplicationName", Application, application)) return false;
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

// clang-format off
const TClass& TWindowsCredentialDeleteAction::Class() {
  using T = TWindowsCredentialDeleteAction;
  static const TClass& info = Describe<T, TMwAction>("TWindowsCredentialDeleteAction")
      .Title("Windows Cred Manager Delete", "credentials delete windows").HelpPage(50102)
      .StoredAs("action.windows.cred.delete")
      .Summary("Deletes an entry of the credential store of the user.")
      .Published<&T::Application>("Application").Help("The name by which the entry is known")
      .Published<&T::CredentialType>("CredentialType").Help("The type of the entry; another type is another entry");
  return info;
}

}  // namespace Brantex
