#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// How a mail server is spoken to. The names are those of scripts and of the options file.
enum TIdUseTLS { utNoTLSSupport, utUseImplicitTLS, utUseRequireTLS, utUseExplicitTLS };
CORVANE_ENUM(TIdUseTLS, "utNoTLSSupport: No TLS Support", "utUseImplicitTLS: Encrypted from the start",
             "utUseRequireTLS: Never go on without", "utUseExplicitTLS: Encrypted when the server can")

// The mail server of this machine, for the actions that don't name one of their own.
class TMwEmailOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwEmailOptions)
  TMwEmailOptions() : TMwOptionsObject({.Name = "Email Options", .Key = "Email", .Category = "Internet", .OldKey = "Internet"}) {}

  std::string SMTPHost;
  int SMTPPort = 25;
  bool SMTPAuth = false, SMTPEHLO = false;
  std::string SMTPUser;
  TSecretText SMTPPass;
  bool SMTPSSL = false;
  TIdUseTLS SMTPUseTLS = utNoTLSSupport;
  std::string DefaultEncoding;
};

std::shared_ptr<TMwEmailOptions> EmailOptions();  // the live object

}  // namespace Brantex
