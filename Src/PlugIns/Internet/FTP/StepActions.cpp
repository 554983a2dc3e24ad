#include "PlugIns/Internet/FTP/StepActions.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {

// ---- Folders ---------------------------------------------------------------------------------------------------------------------------

bool TFTPChangeDirAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string folder;
  if (!TryExpandExpression("Remote directory", RemoteDir, folder, true)) return false;
  return Attempt("Change directory failed.", [&] {
    connection.ChangeDir(folder);
    LogSuccess("Changed directory to " + folder);
  });
}

bool TFTPChangeUpAction::DoFTPOperation(TFTPConnectObject& connection) {
  return Attempt("Change Up failed.", [&] {
    connection.ChangeUpDir();
    LogSuccess("Changed up a directory");
  });
}

// Servers answer 550 to a folder that exists, but also to a missing parent or right.
static bool IsFolder(TFTPConnectObject& connection, const std::string& name) {
  const std::string here = connection.GetRemoteDir();
  try {
    connection.Client().ChangeFolder(name);
  } catch (const EFtpReply&) {
    return false;
  }
  connection.Client().ChangeFolder(here);
  return true;
}

bool TFTPCreateDirAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string name;
  if (!TryExpandExpression("New directory name", NewDirectory, name, true)) return false;
  try {
    connection.Client().MakeFolder(name);
    return LogSuccess("New directory created: " + name), true;
  } catch (const EFtpReply& e) {
    if (e.Reply.Code != 550 || !IsFolder(connection, name)) return FailWith(*this, {"Directory creation failed: " + name, e.Message()});
  } catch (const Exception& e) {
    return FailWith(*this, {"Directory creation failed: " + name, e.Message()});
  }
  return LogInfo("Directory already exists"), NoFailIfDirExists;
}

bool TFTPDeleteDirAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string name;
  if (!TryExpandExpression("Directory name", Directory, name, true)) return false;
  return Attempt("Directory deletion failed: " + name, [&] {
    connection.DeleteDir(name, Recursive);
    LogSuccess("Directory Deleted: " + name);
  });
}

bool TFTPGetRemoteDirAction::DoFTPOperation(TFTPConnectObject& connection) {
  if (MwVariable.empty()) return FailWith(*this, {"Variable not specified"});
  return Attempt("Get remote directory failed.", [&] {
    const std::string folder = connection.GetRemoteDir();
    SetVariable(MwVariable, folder);
    LogSuccess("Remote directory is " + folder);
  });
}

bool TFTPListDirAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string spec;
  if (!TryExpandExpression("File spec", FileSpec, spec, false)) return false;
  return Attempt("List directory failed.", [&] {
    std::string listing;
    for (const std::string& line : Text::SplitLines(connection.Client().ListText(spec, DetailedListing))) listing += line + "\r\n";
    if (ListToMwLog)
      LogInfo(listing);
    else
      LogSuccess("Listed current directory");
    if (!MwVariable.empty()) SetVariable(MwVariable, listing);
  });
}

// ---- Files -----------------------------------------------------------------------------------------------------------------------------

bool TFTPDeleteFileAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string name;
  if (!TryExpandExpression("File Name", FileName, name, true)) return false;
  return Attempt("File deletion failed: " + name, [&] {
    connection.Client().DeleteFile(name);
    LogSuccess("File deleted: " + name);
  });
}

bool TFTPRenameFileAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string from, to;
  if (!TryExpandExpression("File Name", FileName, from, true) || !TryExpandExpression("New Name", NewName, to, true)) return false;
  return Attempt("File rename failed: " + from, [&] {
    connection.Client().Rename(from, to);
    LogSuccess("File Renamed from " + from + " to " + to);
  });
}

bool TFTPGetFileSizeAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string name;
  if (!TryExpandExpression("File name", FileName, name, true)) return false;
  return Attempt("Get file size failed.", [&] {
    const auto size = connection.Client().SizeOf(name);
    if (!size) throw Exception("The server names no size: there may be no such file.");
    if (*size == 0) throw Exception("The file is empty: " + name);
    if (!MwVariable.empty()) SetResult(*this, MwVariable, *size);
    LogSuccess(name + " is " + std::to_string(*size) + " bytes");
  });
}

// ---- The connection itself -------------------------------------------------------------------------------------------------------------

bool TFTPDisconnectAction::DoFTPOperation(TFTPConnectObject& connection) {
  connection.Disconnect();
  return LogInfo("Disconnected"), true;
}

bool TFTPNoopAction::DoFTPOperation(TFTPConnectObject& connection) {
  return Attempt("NOOP failed.", [&] {
    connection.Client().Require("NOOP", 2);
    LogSuccess("NOOP");
  });
}

static std::string WithoutPassword(const std::string& command) {
  const std::string name = Text::Upper(command.substr(0, 5));
  return name == "PASS " || name == "ACCT " ? command.substr(0, 5) + "xxx" : command;
}

bool TFTPSendCMDAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::string command, expected;
  if (!TryExpandExpression("Command", TheCMD, command, true) || !TryExpandExpression("Response", ResponseCode, expected, false))
    return false;
  LogInfo("Sending command: " + WithoutPassword(command));
  try {
    const TFtpReply reply = connection.Client().Send(command);
    if (!expected.empty() && Text::Trim(expected) != std::to_string(reply.Code)) {
      return FailWith(*this, {"Send command failed.", "Error code: " + std::to_string(reply.Code), reply.Text()});
    }
    LogInfo("Response: " + std::to_string(reply.Code) + "\r\n" + Text::Join(reply.Lines, "\r\n"));
    return true;
  } catch (const Exception& e) {
    return FailWith(*this, {"Send command failed: ", e.Message()});
  }
}

// ---- Check If Connected ----------------------------------------------------------------------------------------------------------------

bool TFTPCheckIfConnectedAction::Execute() {
  FWasLost = false;
  if (ConnectionName.empty()) return FailWith(*this, {"Connection name is not set"});
  TAquiredObject<TFTPConnectObject> connection(GetProjectObjectService(), ConnectionName, TFTPConnectObject::kCategory);
  if (!connection) return FailWith(*this, {"Connection object not found: " + ConnectionName});
  return Use(connection.Get(), [&] { return Check(*connection.Get()); });
}

bool TFTPCheckIfConnectedAction::Check(TFTPConnectObject& connection) {
  FWasLost = !connection.IsConnected();
  try {
    if (!FWasLost) connection.GetRemoteDir();
    FWasLost = !connection.IsConnected();
  } catch (const Exception&) {
    FWasLost = true;
  }
  const std::string name = "FTP Connection " + Quoted(ConnectionName);
  if (!FWasLost) {
    LogSuccess(name + " is connected.");
    SetActionStatus(TMwActionStatus::bsCompletedSkipped);
    return true;
  }
  LogInfo(name + " is not connected.");
  return FailIfNotConnected ? FailWith(*this, {"Failing because not connected."}) : Reconnect(connection);
}

// The children redo what a new login has lost, so they begin in its own folder.
bool TFTPCheckIfConnectedAction::Reconnect(TFTPConnectObject& connection) {
  LogInfo("Reconnecting...");
  try {
    connection.Connect();
  } catch (const Exception& e) {
    return FailWith(*this, {"Error reconnecting to : " + connection.Settings.Host, e.Message()});
  }
  if (!connection.IsConnected()) return FailWith(*this, {"Unable to reconnect."});
  return LogSuccess("Reconnected."), true;
}

void TFTPCheckIfConnectedAction::GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) {
  if (state == TMwNextActionSourceState::nsBeforeChildren && !FWasLost) next = TMwNextAction::naParentNextSibling;
}

// ---- Class tables ----------------------------------------------------------------------------------------------------------------------

const TClass& TFTPChangeDirAction::Class() {
  using T = TFTPChangeDirAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPChangeDirAction")
      .StoredAs("action.ftp.changedir")
      .Summary("Goes to another folder on the server, from which the following FTP actions start.")
      .Published<&T::RemoteDir>("RemoteDir");
  return info;
}

const TClass& TFTPChangeUpAction::Class() {
  static const TClass& info = Describe<TFTPChangeUpAction, TFTPBaseAction>("TFTPChangeUpAction").StoredAs("action.ftp.changeup")
      .Summary("Goes one folder up on the server.");
  return info;
}

const TClass& TFTPCreateDirAction::Class() {
  using T = TFTPCreateDirAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPCreateDirAction")
      .StoredAs("action.ftp.dir.create")
      .Summary("Creates a folder on the server.")
      .Published<&T::NewDirectory>("NewDirectory")
      .Published<&T::NoFailIfDirExists>("NoFailIfDirExists").Default(false);
  return info;
}

const TClass& TFTPDeleteDirAction::Class() {
  using T = TFTPDeleteDirAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPDeleteDirAction")
      .StoredAs("action.ftp.dir.delete")
      .Summary("Deletes a folder on the server.")
      .Published<&T::Directory>("Directory")
      .Published<&T::Recursive>("Recursive").Default(false).Help("With all that is in it");
  return info;
}

const TClass& TFTPDeleteFileAction::Class() {
  using T = TFTPDeleteFileAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPDeleteFileAction")
      .StoredAs("action.ftp.file.delete")
      .Summary("Deletes a file on the server.")
      .Published<&T::FileName>("FileName");
  return info;
}

const TClass& TFTPRenameFileAction::Class() {
  using T = TFTPRenameFileAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPRenameFileAction")
      .StoredAs("action.ftp.file.rename")
      .Summary("Gives a file on the server another name.")
      .Published<&T::FileName>("FileName")
      .Published<&T::NewName>("NewName");
  return info;
}

const TClass& TFTPDisconnectAction::Class() {
  static const TClass& info = Describe<TFTPDisconnectAction, TFTPBaseAction>("TFTPDisconnectAction").StoredAs("action.ftp.disconnect")
      .Summary("Closes an FTP connection.");
  return info;
}

const TClass& TFTPGetFileSizeAction::Class() {
  using T = TFTPGetFileSizeAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPGetFileSizeAction")
      .StoredAs("action.ftp.file.getsize")
      .Summary("Asks the server for the size of a file.")
      .Published<&T::FileName>("FileName")
      .Published<&T::MwVariable>("MwVariable").Help("Gets the number of bytes");
  return info;
}

const TClass& TFTPGetRemoteDirAction::Class() {
  using T = TFTPGetRemoteDirAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPGetRemoteDirAction")
      .StoredAs("action.ftp.remotdir.get")
      .Summary("Tells in which folder on the server a connection is.")
      .Published<&T::MwVariable>("MwVariable");
  return info;
}

const TClass& TFTPListDirAction::Class() {
  using T = TFTPListDirAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPListDirAction")
      .StoredAs("action.ftp.dir.list")
      .Summary("Lists a folder on the server, into the log or into a variable.")
      .Published<&T::FileSpec>("FileSpec").Help("Such as *.txt; empty: everything")
      .Published<&T::MwVariable>("MwVariable").Help("Gets the listing")
      .Published<&T::ListToMwLog>("ListToMwLog").Default(false)
      .Published<&T::DetailedListing>("DetailedListing").Default(false).Help("The server's own lines, with sizes and dates");
  return info;
}

const TClass& TFTPNoopAction::Class() {
  static const TClass& info = Describe<TFTPNoopAction, TFTPBaseAction>("TFTPNoopAction").StoredAs("action.ftp.noop")
      .Summary("Tells the server that the connection is still in use.");
  return info;
}

const TClass& TFTPSendCMDAction::Class() {
  using T = TFTPSendCMDAction;
  static const TClass& info = Describe<T, TFTPBaseAction>("TFTPSendCMDAction")
      .StoredAs("action.ftp.sendcmd")
      .Summary("Sends a command of your own to the server.")
      .Published<&T::TheCMD>("TheCMD").Help("As the protocol has it, such as SITE CHMOD 644 index.html")
      .Published<&T::ResponseCode>("ResponseCode").Help("The answer that counts as success, such as 200; empty: any");
  return info;
}

const TClass& TFTPCheckIfConnectedAction::Class() {
  using T = TFTPCheckIfConnectedAction;
  static const TClass& info = Describe<T, TConnectionUser>("TFTPCheckIfConnectedAction")
      .StoredAs("action.ftp.connection.check")
      .Summary("Looks whether an FTP connection is still there. When it was lost, it connects again and runs the actions below.")
      .Published<&T::FailIfNotConnected>("FailIfNotConnected").Default(false)
          .Help("Otherwise it connects again and runs the actions below")
      .Published<&T::ConnectionName>("ConnectionName")
          .Names<TConnectionName>().Category(TFTPConnectObject::kCategory).Help("As an FTP Connect action names it");
  return info;
}

}  // namespace Brantex
