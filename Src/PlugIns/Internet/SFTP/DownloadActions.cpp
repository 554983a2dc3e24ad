#include "PlugIns/Internet/SFTP/DownloadActions.h"

#include "Core/Utils/Path.h"

namespace Brantex {

const TClass& TSFTPDownloadBaseAction::Class() {
  using T = TSFTPDownloadBaseAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPDownloadBaseAction")
      .Abstract()
      .Published<&T::AutoReConnect>("AutoReconnect").Default(false)
      .Published<&T::Overwrite>("Overwrite").Default(true).Help("Otherwise a file that is here stays as it is")
      .Public<&T::GetDownloadMode, &T::SetDownloadMode>("DownloadMode");
  return info;
}

bool TSFTPDownloadFileAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string local, remote;
  if (!TryExpandExpression("LocalFile", LocalFile, local, true) || !TryExpandExpression("RemoteFile", RemoteFile, remote, true))
    return false;
  std::filesystem::path file = TPathUtils::Native(local);
  // What doesn't exist yet is a folder when its name has no extension.
  const bool isFolder = TPathUtils::DirectoryExists(file.string()) ||
                        (ExtractRemoteFileName(file).find('.') == std::string::npos && !TPathUtils::FileExists(file.string()));
  if (isFolder) file /= ExtractRemoteFileName(remote);
  LogInfo("Downloading Remote File : " + remote);
  LogInfo("To Local File : " + file.string());
  return Attempt("Error downloading file : ", [&] {
    if (isFolder && !TPathUtils::DirectoryExists(file.parent_path().string())) {
      connection.RetrieveAttributes(remote);  // no folder for a file that isn't there
      ForceDirectories(file.parent_path());
    }
    connection.DownloadFile(remote, file, Overwrite);
  });
}

const TClass& TSFTPDownloadFileAction::Class() {
  using T = TSFTPDownloadFileAction;
  static const TClass& info = Describe<T, TSFTPDownloadBaseAction>("TSFTPDownloadFileAction")
      .StoredAs("action.sftp.file.download")
      .Summary("Fetches a file from the server.")
      .Published<&T::RemoteFile>("RemoteFile")
      .Published<&T::LocalFile>("LocalFile").Names<TFileName>().Help("Or a folder: the file keeps its name there");
  return info;
}

bool TSFTPDownloadFilesAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string local, remote, mask;
  if (!TryExpandExpression("LocalPath", LocalPath, local, true) || !TryExpandExpression("RemotePath", RemotePath, remote, true) ||
      !TryExpandExpression("RemoteMask", RemoteMask, mask, false)) {
    return false;
  }
  return Attempt("", [&] { connection.DownloadFiles(remote, local, {.Mask = mask, .Recursive = Recursive}, Overwrite, CaseConvert); });
}

const TClass& TSFTPDownloadFilesAction::Class() {
  using T = TSFTPDownloadFilesAction;
  static const TClass& info = Describe<T, TSFTPDownloadBaseAction>("TSFTPDownloadFilesAction")
      .StoredAs("action.sftp.files.download")
      .Summary("Fetches the files of a folder on the server, with those below it if you like.")
      .Published<&T::LocalPath>("LocalPath").Names<TFolderName>()
      .Published<&T::RemotePath>("RemotePath")
      .Published<&T::RemoteMask>("RemoteMask").Help("Such as *.log; empty: all files")
      .Published<&T::Recursive>("Recursive").Default(false)
      .Published<&T::CaseConvert>("CaseConvert").Default(TSFTPCaseConversion::ccNone)
      .Public<&T::CaseConvert>("CaseConversion");
  return info;
}

}  // namespace Brantex
