#include <termios.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>

#include "Core/Actions/Custom/Service.h"
#include "Core/ReturnCodes.h"
#include "Core/Serialization/DSL.h"
#include "Core/Serialization/Properties.h"
#include "Core/Utils/Crypto.h"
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

struct TSecret {
  std::string StoredName;
  const TProperty* Property = nullptr;  // null for what is encrypted as the project says
};

TSecret FindSecret(const std::string& name) {
  const size_t dot = name.rfind('.');
  std::string id;
  const TClass* type = dot == name.npos ? nullptr : TSerializationRegistry::FindClass(name.substr(0, dot), id);
  if (!type && dot != name.npos && Text::EndsWith(name.substr(0, dot), ".as"))  // as the project has it
    return FindSecret(name.substr(0, dot - 3) + name.substr(dot));
  if (!type) {
    throw EExit(rcInvalidArgs, "There is no type" + QuotedWithGuess(name.substr(0, dot), TSerializationRegistry::GetStoredNames()) +
                                   "\nExpected its name in a project and its property, for example action.sftp.connect.token");
  }
  const TProperty* property = type->FindProperty(name.substr(dot + 1));
  if (property && property->IsEncrypted) return {Text::Lower(property->Name), property};
  std::vector<std::string> secrets;
  const PMwUserActionDef custom = CustomActionServices().GetActionDef(id);
  for (const PropertyDefinition& other : custom ? custom->Properties : std::vector<PropertyDefinition>()) {
    const std::string stored = "as." + Text::Lower(other.Name);
    if (other.IsEncrypted && Text::Same(other.Name, name.substr(dot + 1))) return {stored};
    if (other.IsEncrypted) secrets.push_back(stored);
  }
  for (const TProperty* other : type->Properties()) {
    if (other->IsEncrypted) secrets.push_back(Text::Lower(other->Name));
  }
  throw EExit(rcInvalidArgs, name + (property ? " is no secret: write it as it is" : " doesn't exist") +
                                 (secrets.empty() ? "" : ". The secrets of this type: " + Text::Join(secrets, ", ")));
}

}  // namespace

int EncryptSecret(const TArguments& arguments) {
  TReadingProblems problems;
  PApplicationInstance instance = NewApplicationInstance(false);
  OpenProject(*instance, arguments.ProjectFile, TProjectLogMode::DontLoad, problems);
  IMwProject& project = *instance->GetProject();
  // The encrypted text of a variable is a property of its own.
  const TSecret wanted = arguments.Property.empty() ? TSecret{"encryptedvalue"} : FindSecret(arguments.Property);
  const std::string secret = AskSecret();
  if (secret.empty()) throw EExit(rcInvalidArgs, "Nothing was entered");
  const std::string stored =
      wanted.Property ? StoredText(project, *wanted.Property, secret) : TCryptoUtils::EncryptString(project.GetCryptoAlgorithm(), secret);
  std::printf("%s = %s\n", wanted.StoredName.c_str(), EscapeString(stored).c_str());
  return rcOK;
}

}  // namespace Brantex
