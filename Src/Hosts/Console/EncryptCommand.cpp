#include <termios.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>

#include "Core/Actions/Custom/Service.h"
#include "Core/Application.h"
#include "Core/ReturnCodes.h"
#include "Core/Serialization/DSL.h"
#include "Core/Serialization/Properties.h"
#include "Core/Utils/Crypto.h"
#include "Core/Variables/ExpressionExpander.h"
#include "Core/Variables/References.h"
#include "Hosts/Console/Commands.h"

namespace Brantex {
namespace {

// Of a terminal without showing it; a script may hand it in through a pipe.
std::string AskSecret() {
  termios shown{};
  const bool isTerminal = isatty(STDIN_FILENO) && tcgetattr(STDIN_FILENO, &shown) == 0;
  if (isTerminal) {
    termios hidden = shown;
    hidden.c_lflag &= ~tcflag_t(ECHO);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
    std::fprintf(stderr, "Secret: ");
  }
  std::string secret;
  std::getline(std::cin, secret);
  if (isTerminal) {
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &shown);
    std::fprintf(stderr, "\n");
  }
  if (secret.ends_with('\r')) secret.pop_back();
  return secret;
}

// The name that a project has for a secret; without a property it is encrypted as the value of a variable is.
struct TSecret {
  std::string StoredName;
  const TProperty* Property = nullptr;
};
const TSecret kValueOfVariable{"encryptedvalue"};

TSecret FindSecret(const std::string& name) {
  const size_t dot = std::min(name.rfind('.'), name.size());
  std::string typeName = name.substr(0, dot), propertyName = name.substr(std::min(dot + 1, name.size())), id;
  if (Text::EndsWith(typeName, ".as")) typeName.resize(typeName.size() - 3);  // what packages define stands so in projects
  const TClass* type = TSerializationRegistry::FindClass(typeName, id);
  if (!type) {
    throw EExit(rcInvalidArgs, "There is no type" + QuotedWithGuess(typeName, TSerializationRegistry::GetStoredNames()) +
                                   "\nExpected its name in a project and its property, for example action.sftp.connect.token");
  }
  bool isThere = type->FindProperty(propertyName);
  std::vector<TSecret> secrets;
  if (type->FindProperty(kValueOfVariable.StoredName)) {
    secrets.push_back(kValueOfVariable);
    if (Text::Same(propertyName, "DefaultValue")) propertyName = kValueOfVariable.StoredName;  // the same value in the clear
  }
  const PMwUserActionDef custom = CustomActionServices().GetActionDef(id);
  for (const PropertyDefinition& property : custom ? custom->Properties : std::vector<PropertyDefinition>()) {
    isThere |= Text::Same(property.Name, propertyName);
    if (property.IsEncrypted) secrets.push_back({"as." + Text::Lower(property.Name)});
  }
  for (const TProperty* property : type->Properties()) {
    if (property->IsEncrypted) secrets.push_back({Text::Lower(property->Name), property});
  }
  std::string names;
  for (const TSecret& secret : secrets) {
    if (Text::Same(secret.StoredName, propertyName) || Text::Same(secret.StoredName, "as." + propertyName)) return secret;
    names += (names.empty() ? "" : ", ") + secret.StoredName;
  }
  throw EExit(rcInvalidArgs, name + (isThere ? " is no secret: write it as it is" : " doesn't exist") +
                                 (names.empty() ? "" : ". The secrets of this type: " + names));
}

// Projects hold expressions, also in secrets; what can only be meant as a sign is written as one.
std::string AsExpression(const std::shared_ptr<IMwProject>& project, const std::string& secret) {
  if (secret.find_first_of("%$") == secret.npos) return secret;
  try {
    if (TExpressionExpander::ExpandExpression(project, project->GetVariables(), secret, true) == secret) return secret;
  } catch (const EInvalidExpressionException& e) {
    const bool isUnknown = e.Fault.Kind == TExpressionFault::Unknown;
    if (!isUnknown || !HowToWriteSigns(secret, e.Fault).empty()) {
      if (isUnknown) std::fprintf(stderr, "It names no variable that the project has, and is taken letter by letter.\n");
      return WithoutExpressions(secret);
    }
  }
  std::fprintf(
      stderr,
      "It holds an expression, such as %%NAME%%, which runs replace. A percent sign itself is %%%%, a dollar sign before ( is $$.\n");
  return secret;
}

}  // namespace

int EncryptSecret(const TArguments& arguments) {
  TReadingProblems problems;
  PApplicationInstance instance = NewApplicationInstance(false);
  OpenProject(*instance, arguments.ProjectFile, TProjectLogMode::DontLoad, problems);
  IMwProject& project = *instance->GetProject();
  const auto [storedName, property] = arguments.Property.empty() ? kValueOfVariable : FindSecret(arguments.Property);
  const std::string entered = AskSecret();
  if (entered.empty()) throw EExit(rcInvalidArgs, "Nothing was entered");
  const std::string secret = AsExpression(instance->GetProject(), entered);
  const std::string stored =
      property ? StoredText(project, *property, secret) : TCryptoUtils::EncryptString(project.GetCryptoAlgorithm(), secret);
  if (storedName == kValueOfVariable.StoredName) std::puts("variabletype = btPassword");  // without it all logs would show the value
  std::printf("%s = %s\n", storedName.c_str(), EscapeString(stored).c_str());
  return rcOK;
}

}  // namespace Brantex
