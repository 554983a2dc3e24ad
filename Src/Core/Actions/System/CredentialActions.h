#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

enum class TWinCredentialType { Generic, DomainPassword };
CORVANE_ENUM(TWinCredentialType, "Generic", "DomainPassword")
enum class TWinCredentialPersistence { Session, LocalMachine, Enterprise };
CORVANE_ENUM(TWinCredentialPersistence, "Session", "LocalMachine", "Enterprise")

// The user's store of credentials keeps user names and secrets out of project files. These actions write, read and delete one, which is
// known by its application and its type.
class TWindowsCredentialWriteAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialWriteAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Windows Cred Manager Write"; }
  std::string GetActionKeywords() const override { return "credentials write windows"; }
  int GetHelpTopicID() override { return 50100; }

  std::string Application, UserName, Secret;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
  TWinCredentialPersistence Persistence = TWinCredentialPersistence::LocalMachine;
};

class TWindowsCredentialReadAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialReadAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Windows Cred Manager Read"; }
  std::string GetActionKeywords() const override { return "credentials read windows"; }
  int GetHelpTopicID() override { return 50101; }

  std::string Application;
  TVariableName UserNameVariable, SecretVariable;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
};

class TWindowsCredentialDeleteAction : public TMwAction {
 public:
  CORVANE_CLASS(TWindowsCredentialDeleteAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Windows Cred Manager Delete"; }
  std::string GetActionKeywords() const override { return "credentials delete windows"; }
  int GetHelpTopicID() override { return 50102; }

  std::string Application;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;
};

}  // namespace Brantex
