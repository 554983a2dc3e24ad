#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Sent a message through a service that was shut down. Projects that hold the action still open and save unchanged; a run checks the
// settings and fails as it does when the service lets nobody in.
class TICQAction : public TMwAction {
 public:
  CORVANE_CLASS(TICQAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  std::string ICQNumber;
  TSecretText Cookie;
  TContentText TheMessage;
  std::string ToICQNumber;  // one recipient a line; phone numbers with SendSMS
  std::string Server = "login.icq.com";
  int Port = 5190;
  bool SendSMS = false;

 private:
  bool CheckRecipients();
};

}  // namespace Brantex
