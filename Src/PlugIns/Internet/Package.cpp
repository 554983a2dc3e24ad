#include "PlugIns/Internet/Package.h"

#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoadContext.h"
#include "Core/Scripting/Service.h"

#include "PlugIns/Internet/EmailAction.h"
#include "PlugIns/Internet/FTP/ConnectAction.h"
#include "PlugIns/Internet/FTP/DiffAction.h"
#include "PlugIns/Internet/FTP/FTPOptions.h"
#include "PlugIns/Internet/FTP/MirrorAction.h"
#include "PlugIns/Internet/FTP/ScriptAction.h"
#include "PlugIns/Internet/FTP/StepActions.h"
#include "PlugIns/Internet/FTP/TransferActions.h"
#include "PlugIns/Internet/FTP/WaitForFileAction.h"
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
    Row<TEmailAction>("Internet", "MWEMAIL", "TEmailOptionsFrame TEmailWhoFrame TRecipientsFrame TBodyFrame TAttachmentsFrame"),
    Row<TMwInetHTTPGetAction>("Internet", "MWHTTP", "TInetHTTPGetFrame THTTPProxyFrame"),
    Row<TTelnetClientAction>("Internet", "MWTELNET", "TMwTelnetOptFrame TMwTelnetScrptFrame"),
    Row<TICQAction>("Internet", "HICQ", "TICQFrame"),
    Row<TMwNNTPAction>("Internet", "HNNTP", "TNNTPFrame TBodyFrame TAttachmentsFrame"),
    Row<TFTPConnectionAction>("Internet", "FTPCONNECT", "TFTPConnectFrame TFTPServerFrame TFTPNewProxyFrame"),
    Row<TFTPUploadFileAction>("Internet", "FTPUPLOAD", "TFTPUploadFileFrame TFTPUploadUpdateFrame"),
    Row<TFTPDownloadFileAction>("Internet", "FTPDOWNLOAD", "TFTPDownloadFileFrame"),
    Row<TFTPChangeDirAction>("Internet", "FTPCHANGEDIR", "TFTPChangeDirFrame"),
    Row<TFTPChangeUpAction>("Internet", "FTPCHANGEUP", "TFTPChangeUpFrame"),
    Row<TFTPGetRemoteDirAction>("Internet", "FTPGETDIR", "TFTPGetRemoteDirFrame"),
    Row<TFTPListDirAction>("Internet", "FTPLISTDIR", "TFTPListDirFrame"),
    Row<TFTPGetFileSizeAction>("Internet", "FTPGETSIZE", "TFTPGetFileSizeFrame"),
    Row<TFTPCreateDirAction>("Internet", "FTPCREATEDIR", "TFTPCreateDirFrame"),
    Row<TFTPDeleteDirAction>("Internet", "FTPDELETEDIR", "TFTPDeleteDirFrame"),
    Row<TFTPDeleteFileAction>("Internet", "FTPDELETEFILE", "TFTPDeleteFileFrame"),
    Row<TFTPRenameFileAction>("Internet", "FTPRENAMEFILE", "TFTPRenameFileFrame"),
    Row<TFTPNoopAction>("Internet", "FTPNOOP", "TFTPNoopFrame"),
    Row<TFTPCheckIfConnectedAction>("Internet", "FTPIFCONNECTED", "TFTPCheckIfConnectedFrame"),
    Row<TFTPDisconnectAction>("Internet", "FTPDISCONNECT", "TFTPDisconnectFrame"),
    Row<TFTPWaitForFileAction>("Internet", "FTPWAIT", "TFTPWaitForFileFrame TWaitOptionsFrame"),
    Row<TFTPSendCMDAction>("Internet", "FTPSENDCMD", "TFTPSendCMDFrame"),
    Row<TFTPMirrorAction>("Internet", "FTPMIRROR",
                          "TFTPMirrorFrame TFTPMirrorOptFrame TFTPMirrorExcludeFrame TFTPRetryOptFrame TFTPMirrorLoggingOptFrame"),
    Row<TFTPDiffAction>("Internet", "FTPDIFF", "TFTPDiffFrame TFTPDiffOptFrame TFTPMirrorExcludeFrame"),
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
    Row<TFTPAction>("Internet", "MWFTP", "TFTPOptionsFrame TFTPMoreOptionsFrame TFTPProxyFrame TFTPScriptFrame"),
};

// Older files may hold the number of a member in place of its name.
template <class E>
void AcceptNumbers() {
  const TEnumInfo& info = EnumInfoOf<E>();
  for (size_t i = 0; i < info.Members.size(); ++i) info.AddAlias(std::to_string(i), info.Members[i]);
}

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  TSerializationRegistry::RegisterClasses<TMwEmailAddress, TMwAddressList, TTelnetScriptItem, TFTPRetryOptions, TFTPLoggingOptions>();
  RegisterFTPScriptItems();
  AcceptNumbers<TIdFTPTransferType>();
  AcceptNumbers<TIdFtpProxyType>();
  OptionsService().RegisterOptions<TMwEmailOptions>();
  OptionsService().RegisterOptions<TMwFTPOptions>();
  OptionsService().RegisterOptions<TWinSCPOptions>();
  OptionsService().RegisterOptions<TAzureOptions>();
  CoreScriptingService().RegisterConstant("emNormal", 0, "One mail to all");
  CoreScriptingService().RegisterConstant("emIndividual", 1, "A mail to each");
  CoreScriptingService().RegisterEnumeration<TIdUseTLS>("The connection to a server");
  CoreScriptingService().RegisterEnumeration<TFTPMirrorOperation>("An FTP mirror");
  RegisterActionTypes(kActionTypes, isIDE);
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
