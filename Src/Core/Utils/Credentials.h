#pragma once
#include <optional>
#include <string>

#include "Platform/Exception.h"

// User names and secrets that the user keeps outside all projects, known by their application name and type. They lie encrypted in files
// that only the user can read.
namespace Brantex {

struct ECredentialException : Exception {
  using Exception::Exception;
};

enum class TCredentialType { Generic = 1, DomainPassword = 2 };
enum class TCredentialPersistence { Session = 1, LocalMachine = 2, Enterprise = 3 };  // those of a session go when the user logs off

struct TCredential {
  std::string ApplicationName, UserName, Secret, Comment;
  TCredentialType CredentialType = TCredentialType::Generic;
  std::string ToString() const;  // without the secret
};

namespace TCredentialManager {
// Takes the place of a credential with the same name and type. Raises ECredentialException for a value that is missing or too long.
void WriteCredential(const TCredential& credential, TCredentialPersistence persistence);
std::optional<TCredential> ReadCredential(const std::string& applicationName, TCredentialType type = TCredentialType::Generic);
void DeleteCredential(const std::string& applicationName,
                      TCredentialType type = TCredentialType::Generic);  // raises EOSError when there is none
}  // namespace TCredentialManager

}  // namespace Brantex
