#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// The machine's own FTP server, for the actions that are told to use it.
class TMwFTPOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwFTPOptions)
  TMwFTPOptions() : TMwOptionsObject({.Name = "FTP Options", .Key = "FTP", .Category = "Internet", .OldKey = "Internet"}) {}

  std::string FTPServer, FTPUser;
  TSecretText FTPPassword;
  int FTPPort = 21;
  void RequireAll() const { Require({"FTPServer", "FTPPort", "FTPUser", "FTPPassword"}); }
};

std::shared_ptr<TMwFTPOptions> FTPOptions();  // the live object

}  // namespace Brantex
