#include "PlugIns/Internet/SFTP/RemoteActions.h"

#include "Core/Validation.h"

namespace Brantex {

// ---- Directories -----------------------------------------------------------------------------------------------------------------------

uint32_t TSFTPCreateDirectoryAction::Permissions() const {
  uint32_t bits = 0;
  for (bool isSet : {UserReadPermission, UserWritePermission, UserExecutePermission, GroupReadPermission, GroupWritePermission,
                     GroupExecutePermission, OtherReadPermission, OtherWritePermission, OtherExecutePermission}) {
    bits = bits << 1 | uint32_t(isSet);
  }
  return bits;
}

bool TSFTPCreateDirectoryAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string name;
  if (!TryExpandExpression("NewDirectoryName", NewDirectoryName, name, true)) return false;
  return Attempt("Error : ", [&] { connection.CreateDirectory(name, FailIfDirectoryExists, Permissions()); });
}

const TClass& TSFTPCreateDirectoryAction::Class() {
  using T = TSFTPCreateDirectoryAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPCreateDirectoryAction")
      .StoredAs("action.sftp.directory.create")
      .Summary("Creates a folder on the server.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::NewDirectoryName>("NewDirectoryName")
      .Published<&T::FailIfDirectoryExists>("FailIfDirectoryExists").Default(false)
      .Published<&T::UserReadPermission>("UserReadPermission").Default(true)
      .Published<&T::UserWritePermission>("UserWritePermission").Default(true)
      .Published<&T::UserExecutePermission>("UserExecutePermission").Default(true)
      .Published<&T::GroupReadPermission>("GroupReadPermission").Default(true)
      .Published<&T::GroupWritePermission>("GroupWritePermission").Default(true)
      .Published<&T::GroupExecutePermission>("GroupExecutePermission").Default(true)
      .Published<&T::OtherReadPermission>("OtherReadPermission").Default(true)
      .Published<&T::OtherWritePermission>("OtherWritePermission").Default(true)
      .Published<&T::OtherExecutePermission>("OtherExecutePermission").Default(true);
  return info;
}

bool TSFTPRemoveDirectoryAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string path;
  if (!TryExpandExpression("Path", Path, path, true)) return false;
  return Attempt("Removed Directory failed : ", [&] {
    connection.RemoveDirectory(path, FailIfNotEmpty);
    LogSuccess("Remote directory [" + path + "] removed");
  });
}

const TClass& TSFTPRemoveDirectoryAction::Class() {
  using T = TSFTPRemoveDirectoryAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPRemoveDirectoryAction")
      .StoredAs("action.sftp.directory.remove")
      .Summary("Deletes a folder on the server.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::Path>("Path")
      .Published<&T::FailIfNotEmpty>("FailIfNotEmpty").Default(true).Help("Otherwise it goes with all that is in it")
      .Public<&T::GetRecursive, &T::SetRecursive>("Recursive");
  return info;
}

// ---- Files and links -------------------------------------------------------------------------------------------------------------------

bool TSFTPRemoveFileAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string file;
  if (!TryExpandExpression("RemoteFile", RemoteFile, file, true)) return false;
  return Attempt("Remove File failed : ", [&] { connection.RemoveRemoteFile(file, FailIfFileNotFound); });
}

const TClass& TSFTPRemoveFileAction::Class() {
  using T = TSFTPRemoveFileAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPRemoveFileAction")
      .StoredAs("action.sftp.file.remove")
      .Summary("Deletes a file on the server.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::RemoteFile>("RemoteFile")
      .Published<&T::FailIfFileNotFound>("FailIfFileNotFound").Default(true);
  return info;
}

bool TSFTPRemoveFilesAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string path, mask;
  if (!TryExpandExpression("RemotePath", RemotePath, path, true) || !TryExpandExpression("RemoteMask", RemoteMask, mask, true))
    return false;
  return Attempt("Remove failed : ", [&] { connection.RemoveRemoteFiles(path, {mask, CaseSensitive, Recursive}); });
}

const TClass& TSFTPRemoveFilesAction::Class() {
  using T = TSFTPRemoveFilesAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPRemoveFilesAction")
      .StoredAs("action.sftp.files.remove")
      .Summary("Deletes the files of a folder on the server that a mask names.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::RemotePath>("RemotePath")
      .Published<&T::RemoteMask>("RemoteMask")
      .Published<&T::CaseSensitive>("CaseSensitive").Default(false)
      .Published<&T::Recursive>("Recursive").Default(false);
  return info;
}

bool TSFTPRenameFileAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string oldFile, newFile;
  if (!TryExpandExpression("OldRemoteFile", OldRemoteFile, oldFile, true) ||
      !TryExpandExpression("NewRemoteFile", NewRemoteFile, newFile, true)) {
    return false;
  }
  return Attempt("Rename failed : ", [&] { connection.RenameRemoteFile(oldFile, newFile, Overwrite); });
}

const TClass& TSFTPRenameFileAction::Class() {
  using T = TSFTPRenameFileAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPRenameFileAction")
      .StoredAs("action.sftp.file.rename")
      .Summary("Gives a file on the server another name or place.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::OldRemoteFile>("OldRemoteFile")
      .Published<&T::NewRemoteFile>("NewRemoteFile")
      .Published<&T::Overwrite>("Overwrite").Default(false);
  return info;
}

bool TSFTPCopyRemoteFileAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string source, destination;
  if (!TryExpandExpression("Source", Source, source, true) || !TryExpandExpression("Destination", Destination, destination, true))
    return false;
  return Attempt("Remote Copy failed : ", [&] {
    connection.RemoteFileCopy(source, destination, AllowOverwrite);
    LogSuccess("[" + source + "] copied to [" + destination + "]");
  });
}

const TClass& TSFTPCopyRemoteFileAction::Class() {
  using T = TSFTPCopyRemoteFileAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPCopyRemoteFileAction")
      .StoredAs("action.sftp.remotefile.copy")
      .Summary("Copies a file on the server. Few servers can do it.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::Source>("Source")
      .Published<&T::Destination>("Destination")
      .Published<&T::AllowOverwrite>("AllowOverwrite").Default(false);
  return info;
}

bool TSFTPCreateSymlinkAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string link, target;
  if (!TryExpandExpression("LinkPath", LinkPath, link, true) || !TryExpandExpression("TargetPath", TargetPath, target, true)) return false;
  return Attempt("", [&] {
    connection.CreateSymLink(link, target, FailIfLinkExists);
    LogSuccess("Symlink created  [" + link + "] -> [" + target + "]");
  });
}

const TClass& TSFTPCreateSymlinkAction::Class() {
  using T = TSFTPCreateSymlinkAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPCreateSymlinkAction")
      .StoredAs("action.sftp.symlink.create")
      .Summary("Creates a link to a file or folder on the server.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::LinkPath>("LinkPath").Help("The path where the symlink is created")
      .Published<&T::TargetPath>("TargetPath").Help("The path the symlink points to")
      .Published<&T::FailIfLinkExists>("FailIfLinkExists").Default(true);
  return info;
}

// ---- Questions -------------------------------------------------------------------------------------------------------------------------

bool TSFTPListFilesAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string path, mask, variable;
  if (!TryExpandExpression("RemotePath", RemotePath, path, true) || !TryExpandExpression("RemoteMask", RemoteMask, mask, false) ||
      !TryExpandExpression("LogListingToVariable", LogListingToVariable, variable, false)) {
    return false;
  }
  return Attempt("", [&] {
    TStrings list;
    connection.ListRemoteDirectory(path, {mask, CaseSensitive, Recursive}, {LongFileNames, IncludeFiles, IncludeDirectories}, list.Lines());
    variable.empty() ? LogInfo(list.GetText()) : Store(variable, list.GetText());
  });
}

bool TSFTPListFilesAction::Validate(TMwActionValidationError& error) {
  if (IncludeFiles || IncludeDirectories) return true;
  error.AddError("IncludeFiles", "One of IncludeFiles or IncludeDirectories must be enabled");
  return false;
}

const TClass& TSFTPListFilesAction::Class() {
  using T = TSFTPListFilesAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPListFilesAction")
      .StoredAs("action.sftp.files.list")
      .Summary("Lists a folder on the server, into the log or into a variable.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::RemotePath>("RemotePath")
      .Published<&T::RemoteMask>("RemoteMask")
      .Published<&T::CaseSensitive>("CaseSensitive").Default(false)
      .Published<&T::LongFileNames>("LongFileNames").Default(false).Help("The server's own lines, with sizes and dates")
      .Published<&T::Recursive>("Recursive").Default(false)
      .Published<&T::LogListingToVariable>("LogListingToVariable").Help("Otherwise the listing goes into the log")
      .Published<&T::IncludeDirectories>("IncludeDirectories").Default(true)
      .Published<&T::IncludeFiles>("IncludeFiles").Default(true);
  return info;
}

bool TSFTPQueryAvailableSpaceAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string path;
  if (!TryExpandExpression("Path", Path, path, true)) return false;
  return Attempt("", [&] {
    const TAvailableSpace space = connection.QueryAvailableSpace(path);
    const std::tuple<const char*, int64_t, const TVariableName&> values[] = {
        {"Bytes On Device : ", space.BytesOnDevice, BytesOnDeviceVariable},
        {"Unused Bytes On Device : ", space.UnusedBytesOnDevice, UnusedBytesOnDeviceVariable},
        {"Bytes Available To User : ", space.BytesAvailableToUser, BytesAvailableToUserVariable},
        {"Unused Bytes Available To User : ", space.UnusedBytesAvailableToUser, UnusedBytesAvailableToUserVariable},
        {"Bytes Per Allocation Unit : ", space.BytesPerAllocationUnit, BytesPerAllocationUnitVariable}};
    for (const auto& [caption, value, variable] : values) LogSuccess(caption + std::to_string(value));
    for (const auto& [caption, value, variable] : values) {
      if (!variable.empty()) Store(variable, value);
    }
  });
}

const TClass& TSFTPQueryAvailableSpaceAction::Class() {
  using T = TSFTPQueryAvailableSpaceAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPQueryAvailableSpaceAction")
      .StoredAs("action.sftp.space.query")
      .Summary("Asks the server how much room its disc has. Few servers tell.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::Path>("Path")
      .Published<&T::BytesOnDeviceVariable>("BytesOnDeviceVariable")
      .Published<&T::UnusedBytesOnDeviceVariable>("UnusedBytesOnDeviceVariable")
      .Published<&T::BytesAvailableToUserVariable>("BytesAvailableToUserVariable")
      .Published<&T::UnusedBytesAvailableToUserVariable>("UnusedBytesAvailableToUserVariable")
      .Published<&T::BytesPerAllocationUnitVariable>("BytesPerAllocationUnitVariable");
  return info;
}

bool TSFTPQueryHomeDirectoryAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string user;
  if (!TryExpandExpression("UserName", UserName, user, true)) return false;
  return Attempt("", [&] {
    const std::string path = connection.QueryHomeDirectory(user);
    if (!HomeDirPath.empty()) Store(HomeDirPath, path);
    LogSuccess("User [" + user + "] home directory is : " + path);
  });
}

const TClass& TSFTPQueryHomeDirectoryAction::Class() {
  using T = TSFTPQueryHomeDirectoryAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPQueryHomeDirectoryAction")
      .StoredAs("action.sftp.home.query")
      .Summary("Asks the server for a user's home folder. Few servers tell.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Published<&T::UserName>("UserName")
      .Published<&T::HomeDirPath>("HomeDirPath");
  return info;
}

}  // namespace Brantex
