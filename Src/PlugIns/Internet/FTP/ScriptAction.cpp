#include "PlugIns/Internet/FTP/ScriptAction.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/FileSpec.h"
#include "Core/Actions/Validation.h"
#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"
#include "PlugIns/Internet/FTP/FTPOptions.h"
#include "PlugIns/Internet/FTP/TransferActions.h"
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

void TFTPAction::GetHiddenProperties(TStrings& list) {
  TConnectionUser::GetHiddenProperties(list);
  AddLines(list, {"EncryptedPassword", "ProxyCookie"});
}

void TFTPAction::GetChildren(const TSerializeChildProc& proc) {
  TConnectionUser::GetChildren(proc);
  for (const auto& item : Items) proc(item);
}

void TFTPAction::AddChildObject(const TSerializable& child) {
  if (auto item = Supports<TFTPScriptItem>(child)) Items.push_back(item);
  else TConnectionUser::AddChildObject(child);
}

bool TFTPAction::Validate(TMwActionValidationError& error) {
  const auto options = UseGlobalOptions ? FTPOptions() : nullptr;
  const bool hasHost = Require(error, options ? options->FTPServer : Host, options ? "UseGlobalOptions" : "Host", "Host has not been set");
  return Require(error, Items.empty() ? "" : "items", "FTP Script", "No FTP actions have been specified") && hasHost;
}

// ---- One run ---------------------------------------------------------------------------------------------------------------------------

bool TFTPAction::Execute() {
  const auto connection = std::make_shared<TFTPConnectObject>();
  if (!Configure(connection->Settings)) return false;
  return Use(connection, [&] {
    if (!Connect(*connection)) return false;
    const bool result = Play(*connection);
    LogInfo("Disconnecting from Host....");
    connection->Disconnect();
    RunEvent("OnDisconnect");
    LogSuccess("Disconnected!");
    return result;
  });
}

bool TFTPAction::Configure(TFtpSettings& settings) {
  const auto options = UseGlobalOptions ? FTPOptions() : nullptr;
  settings.Passive = Passive;
  settings.Ascii = TransferType == TIdFTPTransferType::ftASCII;
  const char* failure = "Unable to use the global options";
  try {
    if (options) options->RequireAll();
    failure = "Error Expanding variables in Host";
    settings.Host = Expand(options ? options->FTPServer : Host);
    settings.Port = PortOf(settings.Host, options ? options->FTPPort : Port);
    failure = "Error Expanding UserID";
    settings.UserName = Expand(options ? options->FTPUser : UserID);
  } catch (const Exception& e) {
    return FailWith(*this, {failure, e.Message()});
  }
  if (settings.Host.empty()) return FailWith(*this, {"Host is empty"});
  if (!Expand("Password", options ? options->FTPPassword : Password, settings.Password, MayBeEmpty)) return false;
  if (!UseProxy) return true;
  if (ProxyType == TIdFtpProxyType::fpcmNone) ActionLog().WarnOnce("proxy", "The proxy server isn't used: proxytype is fpcmNone");
  settings.ProxyType = TFtpProxyType(ProxyType);
  if (!Expand("Proxy Server", ProxyServer, settings.ProxyHost)) return false;
  settings.ProxyPort = PortOf(settings.ProxyHost, ProxyPort);
  return Expand("Proxy Password", ProxyPassword, settings.ProxyPassword, MayBeEmpty) &&
         Expand("Proxy Username", ProxyUsername, settings.ProxyUserName, MayBeEmpty);
}

bool TFTPAction::Connect(TFTPConnectObject& connection) {
  if (DetailedLogging) {  // of the commands only, and in its own way
    connection.OnMessage = [this](const std::string& text) {
      if (text.starts_with("Sent: ")) LogInfo(Text::Replace(text.substr(6), "PASS xxx", "pass xxx"));
    };
  }
  LogInfo("Connection to host : " + connection.Settings.Host);
  try {
    connection.Connect();
  } catch (const Exception& e) {
    return FailWith(*this, {"Error Connecting to : " + connection.Settings.Host, e.Message()});
  }
  FFolder = "/";
  HookProgress(connection);
  RunEvent("OnConnect");
  return LogInfo("Connected!"), true;
}

bool TFTPAction::Play(TFTPConnectObject& connection) {
  for (const auto& item : Items) {
    if (IsEnding()) return FailWith(*this, {"User Aborted Action!"});
    if (!item->Enabled) continue;
    FStep.clear();
    try {
      item->Perform(*this, connection);
    } catch (const Exception& e) {
      LogError(FStep + (FStep.empty() ? "" : " : ") + e.Message());  // the server doesn't name the file
      if (!item->IgnoreError) return false;
    }
  }
  return !IsEnding() || FailWith(*this, {"User Aborted Action!"});
}

void TFTPAction::HookProgress(TFTPConnectObject& connection) {
  struct TState {
    int64_t Size = 0;
    std::chrono::steady_clock::time_point Reported;
  };
  auto state = std::make_shared<TState>();
  connection.Progress.Begin = [state](int64_t size) { *state = {size, {}}; };
  connection.Progress.Work = [this, state](int64_t done) {
    const auto now = std::chrono::steady_clock::now();
    if (now - state->Reported < std::chrono::seconds(1)) return;
    state->Reported = now;
    SendProgress(std::to_string(done / 1024) + "/" + std::to_string(std::max<int64_t>(state->Size, 0) / 1024) + " KBytes Transferred",
                 state->Size > 0 ? int(done * 100 / state->Size) : 0);
  };
}

void TFTPAction::Begin(const std::string& step) {
  FStep = step;
  LogInfo(step);
}

void TFTPAction::EnterFolder(const std::string& folder) {
  FFolder = folder;
  LogInfo("Current Directory is : " + folder);
  RunEvent("OnChangeDir", {{"CurrentDir", folder}});
}

void TFTPAction::RunEvent(const std::string& name, std::initializer_list<std::pair<const char*, TVariant>> values) {
  if (HasScript(*this, name) && !RunScript(*this, name, values)) throw EFailAction("The script \"" + name + "\" failed.");
}

// ---- The items -------------------------------------------------------------------------------------------------------------------------

void TFTPScriptGetCurrentDir::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  action.LogInfo("Retrieving Current Directory into Variable : " + VariableName);
  const std::string folder = connection.GetRemoteDir();
  action.Store(VariableName, folder);
  action.EnterFolder(folder);
}

void TFTPScriptChangeDir::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string folder = action.Expand(RemoteDir);
  action.LogInfo("Changing Directory to : " + folder);
  connection.ChangeDir(folder);
  action.EnterFolder(folder);
}

void TFTPScriptChangeDirUp::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  action.LogInfo("Changing Directory Up");
  connection.Client().ChangeUp();
  action.EnterFolder(connection.GetRemoteDir());
}

void TFTPScriptListDir::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  action.LogInfo("Listing Directory : " + action.CurrentFolder() + " /" + Spec);
  const TStrings lines(Text::SplitLines(connection.Client().ListText(Spec, Details)));
  action.Store(VariableName, lines.GetCommaText());
}

void TFTPScriptMakeDir::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string folder = action.Expand(RemoteDir);
  action.Begin("Creating Directory : " + folder);
  connection.Client().MakeFolder(folder);
  action.LogSuccess("Directory Created!");
}

void TFTPScriptDeleteDir::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string folder = action.Expand(RemoteDir, TMwAction::Vanishes);
  action.Begin("Delete Directory : " + folder);
  connection.Client().RemoveFolder(folder);
  action.LogSuccess("Directory Deleted!");
}

void TFTPScriptFileSize::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string file = action.Expand(RemoteFile);
  action.LogInfo("Getting File Size for :" + file);
  const auto size = connection.Client().SizeOf(file);
  if (!size) throw Exception("The server names no size of the file " + file);
  if (!action.IsVariableDefined(VariableName)) return action.LogInfo("File Size is : " + std::to_string(*size));
  action.Store(VariableName, *size);
  action.LogInfo("Variable : " + VariableName + " set to : " + std::to_string(*size));
}

void TFTPScriptDeleteFile::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string file = action.Expand(RemoteFile, TMwAction::Vanishes);
  action.Begin("Delete File : " + file);
  connection.Client().DeleteFile(file);
  action.LogSuccess("File(s) Deleted");
}

void TFTPScriptRenameFile::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string from = action.Expand(RemoteFile, TMwAction::Vanishes), to = action.Expand(NewName);
  action.Begin("Renaming File : " + from + " to : " + to);
  connection.Client().Rename(from, to);
  action.LogSuccess("File Renamed!");
}

void TFTPScriptUploadFile::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const TFileSpec spec = action.Expand<TFileSpec>(LocalFile);
  const std::string &source = spec.Path, target = action.Expand(RemoteFile);
  if (!spec.HasWildcards() || FileOps::IsFile(source)) {
    if (!FileOps::IsFile(source)) throw Exception("File " + source + " not found!");
    return Upload(action, connection, source, target.empty() ? FileOps::NameOf(source) : target);
  }
  for (const FileOps::TEntry& file : spec.Find(FileOps::OnlyFiles)) {
    if (action.IsEnding()) return;
    Upload(action, connection, file.Path, file.Name);
  }
}

void TFTPScriptUploadFile::Upload(TFTPAction& action, TFTPConnectObject& connection, const std::string& source, const std::string& target) {
  action.Begin("Uploading File : " + source + " to : " + target);
  connection.UploadFile(source, target);
  const int64_t size = FileOps::SizeOf(source);
  if (CompareFileSize) {
    action.LogInfo("Checking FileSize");
    const int64_t there = connection.Client().SizeOf(target).value_or(-1);
    if (there != size) {
      throw Exception("Uploaded File :" + FileOps::NameOf(source) + " file size(" + std::to_string(there) +
                      ") is not the same as local file(" + std::to_string(size) + ")");
    }
  }
  action.LogSuccess("File Uploaded : " + std::to_string(size) + " bytes" + (CompareFileSize ? " - size ok" : ""));
  action.RunEvent("OnUploadCompleted", {{"LocalFile", source}, {"RemoteFile", target}});
}

void TFTPScriptDownloadFile::Perform(TFTPAction& action, TFTPConnectObject& connection) {
  const std::string source = action.Expand(RemoteFile), target = action.Expand(LocalFile, TMwAction::Required);
  action.Begin("Downloading File : " + source + " to : " + target);
  const int64_t count = connection.DownloadFile(source, target, {.Overwrite = true});
  action.LogSuccess("File Downloaded : " + std::to_string(count) + " bytes");
  action.RunEvent("OnDownloadCompleted", {{"LocalFile", target}, {"RemoteFile", source}});
}

// ---- Class tables ----------------------------------------------------------------------------------------------------------------------

// clang-format off
const TClass& TFTPScriptItem::Class() {
  using T = TFTPScriptItem;
  static const TClass& info = Describe<T, TSerializableObject>("TFTPScriptItem")
      .Abstract()
      .Published<&T::IgnoreError>("IgnoreError").Default(false).Help("Go on when this step fails")
      .Published<&T::Enabled>("Enabled").Default(true).Help("Whether it is done");
  return info;
}

const TClass& TFTPScriptIntoVariable::Class() {
  using T = TFTPScriptIntoVariable;
  static const TClass& info =
      Describe<T, TFTPScriptItem>("TFTPScriptIntoVariable").Abstract().Published<&T::VariableName>("VariableName").Help("Gets the answer");
  return info;
}

const TClass& TFTPScriptRemoteDir::Class() {
  using T = TFTPScriptRemoteDir;
  static const TClass& info = Describe<T, TFTPScriptItem>("TFTPScriptRemoteDir").Abstract().Published<&T::RemoteDir>("RemoteDir")
      .Help("The folder on the server");
  return info;
}

const TClass& TFTPScriptRemoteFile::Class() {
  using T = TFTPScriptRemoteFile;
  static const TClass& info = Describe<T, TFTPScriptItem>("TFTPScriptRemoteFile").Abstract().Published<&T::RemoteFile>("RemoteFile")
      .Help("The file on the server");
  return info;
}

const TClass& TFTPScriptGetCurrentDir::Class() {
  static const TClass& info =
      Describe<TFTPScriptGetCurrentDir, TFTPScriptIntoVariable>("TFTPScriptGetCurrentDir").StoredAs("ftp.script.getcurrentdir")
      .Summary("Puts the folder in which the connection is into a variable.");
  return info;
}

const TClass& TFTPScriptChangeDir::Class() {
  static const TClass& info = Describe<TFTPScriptChangeDir, TFTPScriptRemoteDir>("TFTPScriptChangeDir").StoredAs("ftp.script.changedir")
      .Summary("Goes to another folder.");
  return info;
}

const TClass& TFTPScriptChangeDirUp::Class() {
  static const TClass& info = Describe<TFTPScriptChangeDirUp, TFTPScriptItem>("TFTPScriptChangeDirUp").StoredAs("ftp.script.changeup")
      .Summary("Goes to the folder above.");
  return info;
}

const TClass& TFTPScriptListDir::Class() {
  using T = TFTPScriptListDir;
  static const TClass& info = Describe<T, TFTPScriptIntoVariable>("TFTPScriptListDir")
      .StoredAs("ftp.script.listdir")
      .Summary("Puts a list of the folder into a variable.")
      .Published<&T::Spec>("Spec").Help("Which files, such as *.zip; empty: all")
      .Published<&T::Details>("Details").Default(false).Help("With size and date");
  return info;
}

const TClass& TFTPScriptMakeDir::Class() {
  static const TClass& info = Describe<TFTPScriptMakeDir, TFTPScriptRemoteDir>("TFTPScriptMakeDir").StoredAs("ftp.script.makedir")
      .Summary("Makes a folder.");
  return info;
}

const TClass& TFTPScriptDeleteDir::Class() {
  static const TClass& info = Describe<TFTPScriptDeleteDir, TFTPScriptRemoteDir>("TFTPScriptDeleteDir").Deletes().StoredAs("ftp.script.deletedir")
      .Summary("Deletes an empty folder.");
  return info;
}

const TClass& TFTPScriptFileSize::Class() {
  using T = TFTPScriptFileSize;
  static const TClass& info = Describe<T, TFTPScriptRemoteFile>("TFTPScriptFileSize")
      .StoredAs("ftp.script.filesize")
      .Summary("Puts the size of a file into a variable.")
      .Published<&T::VariableName>("VariableName").Help("Gets the size in bytes");
  return info;
}
// clang-format on

const TClass& TFTPScriptDeleteFile::Class() {  // stored as it was once misspelt
  static const TClass& info = Describe<TFTPScriptDeleteFile, TFTPScriptRemoteFile>("TFTPScriptDeleteFile")
                                  .Deletes()
                                  .StoredAs("ftp.script.deltefile")
                                  .Summary("Deletes a file.");
  return info;
}

// clang-format off
const TClass& TFTPScriptRenameFile::Class() {
  using T = TFTPScriptRenameFile;
  static const TClass& info = Describe<T, TFTPScriptRemoteFile>("TFTPScriptRenameFile")
      .StoredAs("ftp.script.renamefile")
      .Summary("Renames a file.")
      .Published<&T::NewName>("NewName").Help("Its new name");
  return info;
}

const TClass& TFTPScriptUploadFile::Class() {
  using T = TFTPScriptUploadFile;
  static const TClass& info = Describe<T, TFTPScriptRemoteFile>("TFTPScriptUploadFile")
      .StoredAs("ftp.script.uploadfile")
      .Summary("Sends a file.")
      .Published<&T::LocalFile>("LocalFile").Help("The file here")
      .Published<&T::CompareFileSize>("CompareFileSize").Default(false).Help("Whether both files must have the same size then");
  return info;
}
// clang-format on

const TClass& TFTPScriptDownloadFile::Class() {
  static const TClass& info = Describe<TFTPScriptDownloadFile, TFTPScriptUploadFile>("TFTPScriptDownloadFile")
                                  .StoredAs("ftp.script.downloadfile")
                                  .Summary("Fetches a file.");
  return info;
}

void RegisterFTPScriptItems() {
  TSerializationRegistry::RegisterClasses<TFTPScriptGetCurrentDir, TFTPScriptChangeDir, TFTPScriptChangeDirUp, TFTPScriptListDir,
                                          TFTPScriptMakeDir, TFTPScriptDeleteDir, TFTPScriptFileSize, TFTPScriptDeleteFile,
                                          TFTPScriptRenameFile, TFTPScriptUploadFile, TFTPScriptDownloadFile>();
}

// clang-format off
const TClass& TFTPAction::Class() {
  using T = TFTPAction;
  static const TClass& info = Describe<T, TConnectionUser>("TFTPAction")
      .Title("FTP Client (DEPRECATED)").HelpPage(810, "Plugins\\FTP.html")
      .StoredAs("action.ftp.script")
      .Summary("Does a few steps on an FTP server in one login: ftp.script.changedir, changeup, getcurrentdir, listdir, makedir, "
               "deletedir, uploadfile, downloadfile, renamefile, deltefile and filesize. New projects use FTP Connect and its steps.")
      .Sample(R"(action.ftp.script
begin
  host = ftp.example.com
  userid = me
  passive = true
  ftp.script.changedir
  begin
    remotedir = /www
  end
  ftp.script.uploadfile
  begin
    localfile = "%PROJECTDIR%/index.html"
    remotefile = index.html
  end
end)")
      .Published<&T::Host>("Host")
      .Published<&T::Port>("Port").Default(21)
      .Published<&T::UserID>("UserID")
      .Published<&T::Passive>("Passive").Default(false)
          .Help("This machine opens the connections for files: behind a firewall the only way")
      .Published<&T::DetailedLogging>("DetailedLogging").Default(false)
      .Published<&T::Password>("EncryptedPassword").Encrypted()
      .Published<&T::TransferType>("TransferType").Default(TIdFTPTransferType::ftBinary)
      .Published<&T::UseGlobalOptions>("UseGlobalOptions").Default(false).Help("Take the server and the login from the machine's options")
      .Published<&T::UseProxy>("UseProxy").Default(false)
      .Published<&T::ProxyUsername>("ProxyUsername")
      .Published<&T::ProxyServer>("ProxyServer")
      .Published<&T::ProxyPort>("ProxyPort").Default(0)
      .Published<&T::ProxyType>("ProxyType").Default(TIdFtpProxyType::fpcmNone)
      .Published<&T::ProxyPassword>("ProxyCookie").Encrypted()
      .Public<&T::Password>("Password").ScriptMember()
      .Event("OnConnect", "Runs when the server is reached.")
      .Event("OnDisconnect", "Runs when the connection has ended.")
      .Event("OnChangeDir", "Runs when another folder of the server is open, CurrentDir.")
          .Gets("CurrentDir", "The folder of the server that is open now", "string")
      .Event("OnUploadCompleted", "Runs for each file that has reached the server.")
          .Gets("LocalFile", "The file here", "string").Gets("RemoteFile", "The file on the server", "string")
      .Event("OnDownloadCompleted", "Runs for each file that has come from the server.")
          .Gets("LocalFile", "The file here", "string").Gets("RemoteFile", "The file on the server", "string");
  return info;
}

}  // namespace Brantex
