#include "PlugIns/Internet/SFTP/DownloadActions.h"

#include "Core/Actions/FileSpec.h"
#include "Core/Utils/Path.h"

namespace Brantex {

// clang-format off
const TClass& TSFTPDownloadBaseAction::Class() {
  using T = TSFTPDownloadBaseAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPDownloadBaseAction")
      .Abstract()
      .Published<&T::AutoReConnect>("AutoReconnect").Default(false).Caption("Reconnect if not connected")
      .Published<&T::Overwrite>("Overwrite").Default(true).Help("Replace files that are here already")
      .Public<&T::GetDownloadMode, &T::SetDownloadMode>("DownloadMode");
  return info;
}
// clang-format on

bool TSFTPDownloadFileAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  TFileSpec local;
  std::string remote;
  if (!Expand("LocalFile", LocalFile, local) || !Expand("RemoteFile", RemoteFile, remote)) return false;
  std::filesystem::path file = local.Path;
  // What doesn't exist yet is a folder when its name has no extension.
  const bool isFolder = TPathUtils::DirectoryExists(file.string()) ||
                        (ExtractRemoteFileName(file).find('.') == std::string::npos && !TPathUtils::FileExists(file.string()));
  if (isFolder) file /= ExtractRemoteFileName(remote);
  LogInfo("Downloading Remote File : " + remote);
  LogInfo("To Local File : " + file.string());
  return Attempt("Error downloading file : " + remote + " : ", [&] {
    if (isFolder && !TPathUtils::DirectoryExists(file.parent_path().string())) {
      connection.RetrieveAttributes(remote);  // no folder for a file that isn't there
      ForceDirectories(file.parent_path());
    }
    connection.DownloadFile(remote, TChangedEntry(local, file.string()).Path(), Overwrite);
  });
}

// clang-format off
const TClass& TSFTPDownloadFileAction::Class() {
  using T = TSFTPDownloadFileAction;
  static const TClass& info = Describe<T, TSFTPDownloadBaseAction>("TSFTPDownloadFileAction")
      .Title("SFTP Download File").HelpPage(9720)
      .StoredAs("action.sftp.file.download")
      .Summary("Fetches a file from an SFTP server.")
      .Sample(R"(action.sftp.file.download
begin
  connectionname = MyServer
  remotefile = reports/today.csv
  localfile = "%PROJECTDIR%/today.csv"
end)")
      .Published<&T::RemoteFile>("RemoteFile").Caption("Remote file")
      .Published<&T::LocalFile>("LocalFile").Caption("Local file or directory")
          .Help("The file here or a folder for it. A new name without an extension, such as Makefile, becomes a folder");
  return info;
}
// clang-format on

bool TSFTPDownloadFilesAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string local, remote;
  TExpandedText mask;
  if (!Expand("LocalPath", LocalPath, local) || !Expand("RemotePath", RemotePath, remote) ||
      !Expand("RemoteMask", RemoteMask, mask, MayBeEmpty)) {
    return false;
  }
  return Attempt("",
                 [&] { connection.DownloadFiles(remote, local, {.Mask = MaskOf(mask), .Recursive = Recursive}, Overwrite, CaseConvert); });
}

// clang-format off
const TClass& TSFTPDownloadFilesAction::Class() {
  using T = TSFTPDownloadFilesAction;
  static const TClass& info = Describe<T, TSFTPDownloadBaseAction>("TSFTPDownloadFilesAction")
      .Title("SFTP Download Files").HelpPage(9730)
      .StoredAs("action.sftp.files.download")
      .Summary("Fetches the files of a folder from an SFTP server.")
      .Sample(R"(action.sftp.files.download
begin
  connectionname = MyServer
  remotepath = reports
  remotemask = *.csv
  localpath = "%PROJECTDIR%/reports"
end)")
      .Published<&T::LocalPath>("LocalPath").Caption("Local path")
      .Published<&T::RemotePath>("RemotePath").Caption("Remote path")
      .Published<&T::RemoteMask>("RemoteMask").Caption("Remote mask").Help("Which files, such as *.log; empty: all")
      .Published<&T::Recursive>("Recursive").Default(false).Help("Those of all folders below, too")
      .Published<&T::CaseConvert>("CaseConvert").Default(TSFTPCaseConversion::ccNone).Caption("Case conversion")
          .Help("The letters of the names that the files get here")
      .Public<&T::CaseConvert>("CaseConversion");
  return info;
}

}  // namespace Brantex
