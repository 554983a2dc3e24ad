#include "PlugIns/Internet/Package.h"

#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoadContext.h"
#include "Core/Scripting/Service.h"

#include "PlugIns/Internet/EmailAction.h"
#include "PlugIns/Internet/HTTPGetAction.h"
#include "PlugIns/Internet/ICQAction.h"
#include "PlugIns/Internet/NNTPAction.h"
#include "PlugIns/Internet/SFTP/ConnectAction.h"
#include "PlugIns/Internet/SFTP/DownloadActions.h"
#include "PlugIns/Internet/SFTP/FileAttributesAction.h"
#include "PlugIns/Internet/SFTP/RemoteActions.h"
#include "PlugIns/Internet/SFTP/UploadActions.h"
#include "PlugIns/Internet/Secrets/AwsSecretsManager.h"
#include "PlugIns/Internet/Secrets/AzureKeyVault.h"
#include "PlugIns/Internet/Secrets/HashiCorpVault.h"
#include "PlugIns/Internet/TelnetAction.h"
#include "PlugIns/Internet/WinSCPAction.h"

namespace Brantex {
namespace {

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TEmailAction>("Internet", "MWEMAIL",
                      "TEmailOptionsFrame TEmailWhoFrame TRecipientsFrame TBodyFrame TAttachmentsFrame TCopyToFrame TBlindCopyToFrame "
                      "TReplyToFrame"),
    Row<TMwInetHTTPGetAction>("Internet", "MWHTTP", "TInetHTTPGetFrame THTTPProxyFrame"),
    Row<TTelnetClientAction>("Internet", "MWTELNET", "TMwTelnetOptFrame TMwTelnetScrptFrame"),
    Row<TICQAction>("Internet", "HICQ", "TICQFrame"),
    Row<TMwNNTPAction>("Internet", "HNNTP", "TNNTPFrame TBodyFrame TAttachmentsFrame"),
    Row<TWinSCPAction>("Internet", "WINSCP", "TWinSCPActionFrame TWinSCPScriptFrame"),
    Row<TAzureKVGetSecretAction>("Internet", "AZUREKV", "TAzureKVGetSecretFrame TAzureKVGetSecretAuthFrame"),
    Row<TAWSGetSecretAction>("Internet", "AWSSECRET", "TAWSGetSecretFrame TAWSGetSecretAuthFrame"),
    Row<THashiCorpVaultGetSecretAction>("Internet", "HASHICORP", "THashiCorpVaultGetSecretFrame THashiCorpVaultGetSecretAuthFrame"),
    Row<TSFTPConnectAction>("Internet", "SFTP2", "TSFTPConnectServerFrame TSFTPConnectOptionsFrame"),
    Row<TSFTPDisconnectAction>("Internet", "SFTP2", "TSFTPDisconnectFrame"),
    Row<TSFTPCheckIfConnectedAction>("Internet", "SFTP2", "TSFTPCheckIfConnectedFrame"),
    Row<TSFTPCreateDirectoryAction>("Internet", "SFTP2", "TSFTPCreateDirectoryFrame"),
    Row<TSFTPUploadFilesetAction>("Internet", "SFTP2", "TSFTPUploadFileSetFrame"),
    Row<TSFTPUploadFileAction>("Internet", "SFTP2", "TSFTPUploadFileFrame"),
    Row<TSFTPUploadFilesAction>("Internet", "SFTP2", "TSFTPUploadFilesFrame"),
    Row<TSFTPDownloadFileAction>("Internet", "SFTP2", "TSFTPDownloadFileFrame"),
    Row<TSFTPDownloadFilesAction>("Internet", "SFTP2", "TSFTPDownloadFilesFrame"),
    Row<TSFTPRemoveFileAction>("Internet", "SFTP2", "TSFTPRemoveFileFrame"),
    Row<TSFTPRemoveFilesAction>("Internet", "SFTP2", "TSFTPRemoveFilesFrame"),
    Row<TSFTPRenameFileAction>("Internet", "SFTP2", "TSFTPRenameFileActionFrame"),
    Row<TSFTPListFilesAction>("Internet", "SFTP2", "TSFTPListFilesFrame"),
    Row<TSFTPQueryAvailableSpaceAction>("Internet", "SFTP2"),
    Row<TSFTPQueryHomeDirectoryAction>("Internet", "SFTP2", "TSFTPQueryHomeDirectoryFrame"),
    Row<TSFTPCopyRemoteFileAction>("Internet", "SFTP2", "TSFTPCopyRemoteFileFrame"),
    Row<TSFTPRemoveDirectoryAction>("Internet", "SFTP2", "TSFTPRemoveDirectoryFrame"),
    Row<TSFTPFileAttributesAction>("Internet", "SFTP2", "TSFTPFileAttributesFrame"),
    Row<TSFTPCreateSymlinkAction>("Internet", "SFTP2", "TSFTPCreateSymLinkFrame"),
};

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  TSerializationRegistry::RegisterClasses<TMwEmailAddress, TMwAddressList, TTelnetScriptItem>();
  OptionsService().RegisterOptions<TMwEmailOptions>();
  OptionsService().RegisterOptions<TWinSCPOptions>();
  CoreScriptingService().RegisterConstant("emNormal", 0);
  CoreScriptingService().RegisterConstant("emIndividual", 1);
  CoreScriptingService().RegisterEnumeration<TIdUseTLS>();
  RegisterActionTypes(kActionTypes, isIDE);
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
