#include "PlugIns/Internet/WinSCPAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Options/Service.h"
#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

constexpr char kMark = '\1';  // stands for "%" in a token while the script is expanded

// $NAME$ becomes the client's own %NAME%. A dollar sign before a parenthesis begins an expression and ends no token.
std::string WithMarkedTokens(const std::string& script) {
  static const TRegularExpression token(R"(\$([\w\-]*)\$(?!\())", {RegExOption::Compiled});
  return token.Replace(script, [](const TMatch& match) { return kMark + match.GroupValue(1) + kMark; });
}

const char* SchemeOf(TWinSCPProtocol protocol) {
  return TextOf(protocol, {"ftp", "ftp", "ftpes", "scp", "sftp", "s3", "http", "https", "http", "https"});
}

}  // namespace

void TWinSCPOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  if (WinSCPLocation.empty()) TPathUtils::SearchPath({}, "WinSCP.com", WinSCPLocation);
  ClearModified();
}

TWinSCPAction::TWinSCPAction() {
  Script = "open $WINSCP_PROTOCOL$://$WINSCP_USER$:$WINSCP_PASSWORD$@$WINSCP_HOST$:$WINSCP_PORT$\"\r\n# add script commands here\r\nexit";
  SetLogProcessParameters(false);
  RedirectStdErr = true;
}

std::string TWinSCPAction::GetExecutable() { return OptionsService().Find<TWinSCPOptions>()->WinSCPLocation; }

bool TWinSCPAction::BeforeGetCommandLine() {
  if (!GetExecutable().empty()) return true;
  return FailWith(*this, {"No client for these scripts is known: its location is the setting WinSCPLocation in the section WinSCP of the "
                          "machine's options.",
                          "The SFTP and FTP actions do the same transfers without it."});
}

bool TWinSCPAction::GetCommandLine(TCommandLine& builder) {
  FScriptFile = TFileInfo::GetTemporaryFileName("Corvane_");
  builder.DefaultValueSeparator = "=";
  builder.AddArgument("/nointeractiveinput", {}, qtNone);
  builder.AddArgument("/newinstance", {}, qtNone);
  builder.AddArgument("/script", FScriptFile, qtAutoDouble);
  return SetVariables() && WriteScript() && AddArguments(builder);
}

bool TWinSCPAction::SetVariables() {
  PlainVariables.clear();
  const auto add = [&](const char* name, const std::string& value) {
    if (!value.empty()) PlainVariables.push_back(std::string("WINSCP_") + name + "=" + value);
  };
  add("PROTOCOL", SchemeOf(Protocol));
  if (Protocol == TWinSCPProtocol::FTP) add("PASSIVE", Passive ? "on" : "off");
  add("PORT", std::to_string(Port));
  const std::tuple<const char*, const char*, const std::string&> fields[] = {
      {"USER", "UserName", UserName},
      {"PASSWORD", "Password", EncryptedPassword},
      {"HOST", "Host", HostName},
      {"LOCALDIR", "LocalDirectory", LocalDirectory},
      {"REMOTEDIR", "RemoteDirectory", RemoteDirectory},
      {"HOSTKEY", "HostKey", HostKey},
      {"PRIVATEKEY", "PrivateKey", PrivateKeyFile},
      {"CLIENTCERT", "Client Certificate File", ClientCertificateFile},
      {"CERTIFICATE", "Server Fingerprint", ServerCertificate},
      {"PASSPHRASE", "Passphrase", EncryptedPassPhrase},
  };
  for (const auto& [name, caption, field] : fields) {
    std::string value;
    const bool isSecret = &field == &EncryptedPassword || &field == &EncryptedPassPhrase;
    if (!(isSecret ? Expand(caption, TSecretText(field), value, MayBeEmpty) : Expand(caption, field, value, MayBeEmpty))) return false;
    add(name, value);
  }
  return true;
}

bool TWinSCPAction::WriteScript() {
  std::string text = Script, path;
  if (Source == TWinSCPScriptSource::ssFile) {
    if (!Expand("Script file", ScriptFile, path)) return false;
    try {
      text = TFileReader::LoadFromFile(path);
    } catch (const EFOpenError& e) {
      return FailWith(*this, {e.what()});
    }
  }
  if (!Expand("Script", TContentText(WithMarkedTokens(text)), text)) return false;
  text = Text::Replace(text, std::string(1, kMark), "%") + "\r\nexit";
  ReplaceFile(FScriptFile, std::string(TEncoding::UTF8.Preamble()) + text, 0600);
  return true;
}

bool TWinSCPAction::AddArguments(TCommandLine& builder) {
  if (Arguments->Empty()) return true;
  builder.AddArgument("/parameter", {}, qtNone);
  for (int i = 0; i < Arguments->Count(); ++i) {
    std::string value;
    if (!Expand("Arg " + std::to_string(i + 1), std::string(Text::Trim(Arguments->Get(i))), value, MayBeEmpty)) return false;
    if (!value.empty()) builder.AddArgument({}, value, qtAutoDouble);
  }
  return true;
}

void TWinSCPAction::AfterExecute(bool result) {
  std::error_code ignored;
  std::filesystem::remove(std::exchange(FScriptFile, {}), ignored);
  PlainVariables.clear();
  TMwExecuteAbstractAction::AfterExecute(result);
}

// clang-format off
const TClass& TWinSCPOptions::Class() {
  static const TClass& info = Describe<TWinSCPOptions, TMwOptionsObject>("TWinSCPOptions")
      .Published<&TWinSCPOptions::WinSCPLocation>("WinSCPLocation");
  return info;
}

const TClass& TWinSCPAction::Class() {
  using T = TWinSCPAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TWinSCPAction")
      .Title("WinSCP Run Script").HelpPage(29020)
      .StoredAs("action.winscp.runscript")
      .Summary("Runs a transfer script through the WinSCP client, which the machine's options must name.")
      .Sample(R"(action.winscp.runscript
begin
  protocol = SFTP
  hostname = sftp.example.com
  port = 22
  username = me
  script = "open $WINSCP_PROTOCOL$://$WINSCP_USER$@$WINSCP_HOST$:$WINSCP_PORT$" +
           "put report.csv" +
           "exit"
end)")
      .Section("Connection")
      .Published<&T::Protocol>("Protocol").Help("$WINSCP_PROTOCOL$ in the script")
      .Published<&T::HostName>("HostName").Caption("Host").Help("$WINSCP_HOST$ in the script")
      .Published<&T::Port>("Port").Default(21).Help("$WINSCP_PORT$ in the script")
      .Published<&T::UserName>("UserName").Help("$WINSCP_USER$ in the script")
      .Published<&T::EncryptedPassword>("EncryptedPassword").Encrypted().Caption("Password").Help("$WINSCP_PASSWORD$ in the script")
      .Published<&T::Passive>("Passive").Default(true).Help("For FTP: $WINSCP_PASSIVE$ in the script")
      .Published<&T::LocalDirectory>("LocalDirectory").Help("$WINSCP_LOCALDIR$ in the script")
      .Published<&T::RemoteDirectory>("RemoteDirectory").Help("$WINSCP_REMOTEDIR$ in the script")
      .Published<&T::HostKey>("HostKey").Help("For SCP and SFTP: $WINSCP_HOSTKEY$ in the script")
      .Published<&T::PrivateKeyFile>("PrivateKeyFile").Help("For SCP and SFTP: $WINSCP_PRIVATEKEY$ in the script")
      .Published<&T::ServerCertificate>("ServerCertificate").Caption("Server fingerprint").Help("$WINSCP_CERTIFICATE$ in the script")
      .Published<&T::ClientCertificateFile>("ClientCertificateFile").Help("$WINSCP_CLIENTCERT$ in the script")
      .Published<&T::EncryptedPassPhrase>("EncryptedPassPhrase").Encrypted().Caption("Pass phrase")
          .Help("Of the key or the certificate: $WINSCP_PASSPHRASE$ in the script")
      .Section("Script")
      .Published<&T::Source>("Source").Help("Where the script stands")
      .Published<&T::Script>("Script").Help("The client's commands, one a line; $WINSCP_HOST$ and its kin stand for the settings above")
      .Published<&T::ScriptFile>("ScriptFile")
      .Published<&T::Arguments>("Arguments").Help("One a line: $1$, $2$ and so on in the script")
      .Redeclare("LogProcessParameters").Default(false);  // what a new one has
  return info;
}

}  // namespace Brantex
