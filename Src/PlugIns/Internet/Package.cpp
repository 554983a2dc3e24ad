#include "PlugIns/Internet/Package.h"

#include "Core/Actions/Service.h"
#include "Core/Packages/LoadContext.h"

#include "PlugIns/Internet/ICQAction.h"
#include "PlugIns/Internet/SFTP/ConnectAction.h"
#include "PlugIns/Internet/SFTP/DownloadActions.h"
#include "PlugIns/Internet/SFTP/FileAttributesAction.h"
#include "PlugIns/Internet/SFTP/RemoteActions.h"
#include "PlugIns/Internet/SFTP/UploadActions.h"

namespace Brantex {
namespace {

struct TActionTypeRow {
  const TClass& (*Class)();
  const char* Icon;
  const char* Pages;  // of the editor, in the order of their tabs
};

template <class T>
constexpr TActionTypeRow Row(const char* icon, const char* pages = "") {
  return {&T::Class, icon, pages};
}

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TICQAction>("HICQ", "TICQFrame"),
    Row<TSFTPConnectAction>("SFTP2", "TSFTPConnectServerFrame TSFTPConnectOptionsFrame"),
    Row<TSFTPDisconnectAction>("SFTP2", "TSFTPDisconnectFrame"),
    Row<TSFTPCheckIfConnectedAction>("SFTP2", "TSFTPCheckIfConnectedFrame"),
    Row<TSFTPCreateDirectoryAction>("SFTP2", "TSFTPCreateDirectoryFrame"),
    Row<TSFTPUploadFilesetAction>("SFTP2", "TSFTPUploadFileSetFrame"),
    Row<TSFTPUploadFileAction>("SFTP2", "TSFTPUploadFileFrame"),
    Row<TSFTPUploadFilesAction>("SFTP2", "TSFTPUploadFilesFrame"),
    Row<TSFTPDownloadFileAction>("SFTP2", "TSFTPDownloadFileFrame"),
    Row<TSFTPDownloadFilesAction>("SFTP2", "TSFTPDownloadFilesFrame"),
    Row<TSFTPRemoveFileAction>("SFTP2", "TSFTPRemoveFileFrame"),
    Row<TSFTPRemoveFilesAction>("SFTP2", "TSFTPRemoveFilesFrame"),
    Row<TSFTPRenameFileAction>("SFTP2", "TSFTPRenameFileActionFrame"),
    Row<TSFTPListFilesAction>("SFTP2", "TSFTPListFilesFrame"),
    Row<TSFTPQueryAvailableSpaceAction>("SFTP2"),
    Row<TSFTPQueryHomeDirectoryAction>("SFTP2", "TSFTPQueryHomeDirectoryFrame"),
    Row<TSFTPCopyRemoteFileAction>("SFTP2", "TSFTPCopyRemoteFileFrame"),
    Row<TSFTPRemoveDirectoryAction>("SFTP2", "TSFTPRemoveDirectoryFrame"),
    Row<TSFTPFileAttributesAction>("SFTP2", "TSFTPFileAttributesFrame"),
    Row<TSFTPCreateSymlinkAction>("SFTP2", "TSFTPCreateSymLinkFrame"),
};

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  for (const TActionTypeRow& row : kActionTypes) {
    ActionService().RegisterAction("Internet", row.Class(), row.Icon);
    if (isIDE && *row.Pages) ActionService().RegisterPropertyPages(row.Class(), Text::Split(row.Pages, ' '));
  }
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
