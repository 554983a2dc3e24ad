#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

enum class TWinCredentialType { Generic, DomainPassword };
CORVANE_ENUM(TWinCredentialType, "Generic", "DomainPassword")
enum class TWinCredentialPersistence { Session, LocalMachine, Enterprise };
CORVANE_ENUM(TWinCredentialPersistence, "Session: Until the user has logged out", "LocalMachine: Until it is deleted",
             "Enterprise: Until it is deleted, too")

// The user's store of credentials keeps user names and secrets out of project files. These actions write, read and delete one, which is
// known by its application and its type.
class TWindowsCredentialWriteAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialWriteAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  std::string Application, UserName;
  TSecretText Secret;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
  TWinCredentialPersistence Persistence = TWinCredentialPersistence::LocalMachine;
};

class TWindowsCredentialReadAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialReadAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  std::string Application;
  TVariableName UserNameVariable, SecretVariable;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
};

class TWindowsCredentialDeleteAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialDeleteAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  std::string Application;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
};

}  // namespace Brantex
