#pragma once
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

class TTelnetSession;

// One step of a console's script: what to wait for, then what to send.
class TTelnetScriptItem : public TSerializableObject {
 public:
  CORVANE_CLASS(TTelnetScriptItem)
  std::string WaitFor;     // empty: don't wait
  std::string SendText;    // "@USERNAME" and "@PASSWORD" stand for the action's
  int WaitTimeout = 2000;  // milliseconds
  bool Enabled = true, FailIfTimedOut = false;
};

// Plays a script on the remote console of a Telnet server.
class TTelnetClientAction : public TServerAction {
 public:
  CORVANE_CLASS(TTelnetClientAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  std::string Host;
  int Port = 23;
  std::string UserName;
  TSecretText Password;
  std::vector<std::shared_ptr<TTelnetScriptItem>> Items;

 private:
  bool Play(TTelnetSession& session);
  bool Play(TTelnetSession& session, const TTelnetScriptItem& item);
  bool AwaitText(TTelnetSession& session, const TTelnetScriptItem& item);
  bool WaitForText(TTelnetSession& session, const std::string& text, int milliseconds);
  bool Send(TTelnetSession& session, const TTelnetScriptItem& item);
  void HearOut(TTelnetSession& session);
  void Receive(TTelnetSession& session, int milliseconds);
  void LogReceived(bool isAll);

  std::string FUserName, FPassword;  // of this run
  std::string FReceived, FUnlogged;
  bool FHasSentLast = false;  // and not waited for anything since
};

}  // namespace Brantex
