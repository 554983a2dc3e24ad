#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"

namespace Brantex {

enum class TMailFailure { MailRefused, NoSession, TimedOut, Stopped };  // NoSession: no connection or no login
struct EMailError : Exception {
  EMailError(const std::string& message, TMailFailure failure) : Exception(message), Failure(failure) {}
  TMailFailure Failure;
};

struct TRefusedRecipient {
  std::string Address, Reason;  // the reason names him, too
};

enum class TMailTls { None, FromTheStart, Required, WhenOffered };

struct TMailServer {
  std::string Host;
  int Port = 25;
  TMailTls Tls = TMailTls::None;  // certificates are always checked
  bool Login = false;
  std::string UserName, Password;
  int Timeout = 0;        // in milliseconds, for each step; 0 is without limit
  int CancelHandle = -1;  // a step ends when this descriptor becomes readable

  // For a log, without the login.
  std::function<void(const std::string&line)> OnSent, OnReceived;  // commands and answers
  std::function<void(const std::string& text)> OnStatus;           // what happens on the connection
  std::function<void(int64_t sent, int64_t total)> OnProgress;     // of a message
};

class IMailWire;

// Sends mails over one connection to an SMTP server. Every failure is an EMailError in the server's own words, if it had any.
class TMailSession {
 public:
  explicit TMailSession(const TMailServer& server);
  ~TMailSession();

  void Connect();  // and log in; fails when that wasn't possible
  bool IsSecure() const;
  // The message is the pieces in their order. Returns whom the server refuses, while the others get it; raises when they are all. A mail that is
  // for the first one goes to nobody without him.
  std::vector<TRefusedRecipient> Send(const std::string& sender, const std::vector<std::string>& recipients,
                                      const std::vector<std::string_view>& message, bool isForFirst);

  // Logs in to a POP3 server and out again: some mail servers only take mail from who did.
  static void LogInToPop3(const TMailServer& server);

 private:
  std::unique_ptr<IMailWire> FWire;
};

}  // namespace Brantex
