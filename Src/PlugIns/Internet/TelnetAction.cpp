#include "PlugIns/Internet/TelnetAction.h"

#include "Core/Actions/Helpers.h"
#include "Platform/Connection.h"
#include "Platform/Module.h"
#include "PlugIns/Internet/Telnet/Module.h"

namespace Brantex {

namespace {

// A console sends bells, colours and worse; the log gets letters, digits and common signs.
std::string Readable(std::string text) {
  std::erase_if(text, [](char c) { return (c < 32 || c > 122) && c != '\r' && c != '\n'; });
  return text;
}

}  // namespace

bool TTelnetClientAction::Execute() {
  std::string host;
  if (!Expand("Host", Host, host) || !Expand("UserName", UserName, FUserName, MayBeEmpty)) return false;
  if (!Expand("Password", Password, FPassword, MayBeEmpty)) return false;
  host = CheckedHost(host);
  const int port = PortOf(host, Port);
  FUserName = Text::Trim(FUserName);
  if (std::none_of(Items.begin(), Items.end(), [](const auto& item) { return item->Enabled; }))
    return FailWith(*this, {"No line of the script is enabled"});
  KeepSecret(Readable(FPassword));  // as the console's echo of it is logged
  FReceived.clear();
  FUnlogged.clear();
  FHasSentLast = false;
  std::unique_ptr<TTelnetSession> session;
  try {
    LogInfo("STATUS: Connecting to " + host + ".");
    session = Module<TTelnetModule>().Connect(host, port, CancelHandle());
    LogInfo("STATUS: Connected.");
  } catch (const EConnectionError& e) {
    return FailWith(*this, {std::string("STATUS: Error while Connecting : ") + e.what()});
  }
  const bool result = Play(*session);
  if (result) HearOut(*session);
  LogReceived(true);
  return result;
}

bool TTelnetClientAction::Play(TTelnetSession& session) {
  for (size_t i = 0; i < Items.size(); ++i) {
    if (IsEnding()) return FailWith(*this, {"Action Terminated by user."});
    LogInfo("STATUS: Processing Script Item " + std::to_string(i));
    if (Items[i]->Enabled && !Play(session, *Items[i])) return false;
  }
  return true;
}

bool TTelnetClientAction::Play(TTelnetSession& session, const TTelnetScriptItem& item) {
  return AwaitText(session, item) && Send(session, item);
}

bool TTelnetClientAction::AwaitText(TTelnetSession& session, const TTelnetScriptItem& item) {
  std::string text;
  try {
    text = Expand(item.WaitFor);
  } catch (const std::exception& e) {
    return FailWith(*this, {e.what()});
  }
  if (text.empty()) return true;
  FHasSentLast = false;
  LogInfo("STATUS: Waiting [" + std::to_string(item.WaitTimeout) + "ms] for " + Quoted(text));
  LogInfo("");
  const bool isFound = WaitForText(session, text, item.WaitTimeout);
  if (IsEnding()) return FailWith(*this, {"Action Terminated by user."});
  if (!isFound && item.FailIfTimedOut) return FailWith(*this, {"STATUS: Timed out waiting for " + Quoted(text)});
  LogInfo((isFound ? "STATUS: Found " : "STATUS: Timed out waiting for ") + Quoted(text));
  LogInfo("");
  return true;
}

// What came before the wait counts too. Then all that has come is forgotten, so that no later wait is met by it.
bool TTelnetClientAction::WaitForText(TTelnetSession& session, const std::string& text, int milliseconds) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
  bool isFound = false;
  try {
    while (!(isFound = FReceived.find(text) != FReceived.npos)) {
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - std::chrono::steady_clock::now()).count();
      if (left <= 0) break;
      Receive(session, int(left));
    }
    Receive(session, 0);
  } catch (const EConnectionError&) {
    // A server that has closed the connection sends nothing more.
  }
  LogReceived(true);
  FReceived.clear();
  return isFound;
}

// A console that loses its connection at once never begins with the last line that it was sent.
void TTelnetClientAction::HearOut(TTelnetSession& session) {
  if (!FHasSentLast) return;
  using TClock = std::chrono::steady_clock;
  constexpr std::chrono::seconds kQuiet(1), kAtMost(10);
  const auto start = TClock::now();
  try {
    for (auto end = start + kQuiet; TClock::now() < std::min(end, start + kAtMost);) {
      const size_t heard = FReceived.size();
      Receive(session, int(std::chrono::ceil<std::chrono::milliseconds>(end - TClock::now()).count()));
      if (FReceived.size() > heard) end = TClock::now() + kQuiet;
    }
  } catch (const EConnectionError&) {
    // It has left by itself, or the action is stopped.
  }
}

void TTelnetClientAction::Receive(TTelnetSession& session, int milliseconds) {
  const std::string text = session.Receive(milliseconds);
  FReceived += text;
  FUnlogged += Readable(text);
  LogReceived(false);
}

// Whole lines, and at the end of a wait also what has come of the last one, which is often a prompt.
void TTelnetClientAction::LogReceived(bool isAll) {
  const size_t end = isAll ? FUnlogged.size() : FUnlogged.rfind('\n') + 1;  // npos + 1 is 0
  for (const std::string& line : Text::SplitLines(FUnlogged.substr(0, end))) LogInfo("<< " + line);
  FUnlogged.erase(0, end);
}

bool TTelnetClientAction::Send(TTelnetSession& session, const TTelnetScriptItem& item) {
  const bool isPassword = Text::Same(item.SendText, "@PASSWORD");
  std::string line;
  try {
    line = isPassword ? FPassword : Text::Same(item.SendText, "@USERNAME") ? FUserName : Expand(item.SendText);
  } catch (const std::exception& e) {
    return FailWith(*this, {"STATUS: Error Expanding script text", std::string("STATUS: ") + e.what()});
  }
  if (line.empty()) return true;
  try {
    // When the server has gone, the first line sent to it would seem to arrive. Its end is heard behind all that it has said.
    for (int quiet = 0; quiet < 2; ++quiet) {
      const size_t heard = FReceived.size();
      Receive(session, 0);
      if (FReceived.size() > heard) quiet = -1;
    }
    session.SendLine(line);
  } catch (const EConnectionError&) {
    return FailWith(*this, {"STATUS: Error Sending script text"});
  }
  FHasSentLast = true;
  LogInfo(">> " + (isPassword ? "@PASSWORD" : line));
  return true;
}

bool TTelnetClientAction::Validate(TMwActionValidationError& error) {
  return Require(error, Host, "Host", "Host has not been set") &
         Require(error, Items.empty() ? "" : "some", "Telnet Script", "No Telnet actions have been specified");
}

void TTelnetClientAction::GetChildren(const TSerializeChildProc& proc) {
  TServerAction::GetChildren(proc);
  for (const auto& item : Items) proc(item);
}

void TTelnetClientAction::AddChildObject(const TSerializable& child) {
  if (auto item = Supports<TTelnetScriptItem>(child)) Items.push_back(item);
  else TServerAction::AddChildObject(child);
}

// clang-format off
const TClass& TTelnetScriptItem::Class() {
  using T = TTelnetScriptItem;
  static const TClass& info = Describe<T, TSerializableObject>("TTelnetScriptItem")
      .StoredAs("telnet.scriptitem")
      .Summary("One step on a remote console: what to wait for, then what to send.")
      .Published<&T::WaitFor>("WaitFor").Caption("Wait for").Help("A text that the server sends, such as login:")
      .Published<&T::WaitTimeout>("WaitTimeout").Default(2000).Caption("Wait timeout").Help("Milliseconds. Then the text is sent all the same, unless failiftimedout = true")
      .Published<&T::FailIfTimedOut>("FailIfTimedOut").Default(false).Caption("Fail if timeout occurs")
          .Help("Otherwise sendtext is sent although the answer never came")
      .Published<&T::SendText>("SendText").Caption("Script text").Help("@USERNAME and @PASSWORD stand for those of the action")
      .Published<&T::Enabled>("Enabled").Default(true);
  return info;
}

const TClass& TTelnetClientAction::Class() {
  using T = TTelnetClientAction;
  static const TClass& info = Describe<T, TServerAction>("TTelnetClientAction")
      .Title("Telnet Client").HelpPage(2310, "Plugins\\Telnet.html")
      .StoredAs("telnet.client")
      .Summary("Works on the console of a Telnet server. Each step is a telnet.scriptitem with waitfor, sendtext and waittimeout "
               "(milliseconds).")
      .Sample(R"(telnet.client
begin
  host = console.example.com
  username = me
  telnet.scriptitem
  begin
    waitfor = "login:"
    sendtext = @USERNAME
  end
  telnet.scriptitem
  begin
    waitfor = "$ "
    sendtext = "uptime"
    waittimeout = 5000
  end
end)")
      .Section("Telnet host")
      .Published<&T::Host>("Host")
      .Published<&T::Port>("Port").Default(23)
      .Section("Authentication")
      .Published<&T::UserName>("UserName").Help("Sent where a step says @USERNAME")
      .Published<&T::Password>("Password").NotStored().Help("Sent where a step says @PASSWORD")
      .Published<&T::Password>("EncryptedPassword").Encrypted().Hidden()
          .Help("The password, encrypted: write this one in place of password");
  return info;
}

}  // namespace Brantex
