#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

// Where the client is that the scripts are written for.
class TWinSCPOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TWinSCPOptions)
  TWinSCPOptions() : TMwOptionsObject({.Name = "WinSCP Options", .Key = "WinSCP", .Category = "Internet"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string WinSCPLocation;
};

enum class TWinSCPScriptSource { ssScript, ssFile };
CORVANE_ENUM(TWinSCPScriptSource, "ssScript: The script in script", "ssFile: The script in scriptfile")

enum class TWinSCPProtocol { FTP, FTPS, FTPES, SCP, SFTP, S3, HTTP, HTTPS, WEBDAV, WEBDAVS };
CORVANE_ENUM(TWinSCPProtocol, "FTP", "FTPS", "FTPES", "SCP", "SFTP", "S3", "HTTP", "HTTPS", "WEBDAV", "WEBDAVS")

// Runs a transfer script through the client. The script names the connection's settings as $WINSCP_HOST$ and the like: they reach the
// client in its environment, so that no password stands in the script or on the command line.
class TWinSCPAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TWinSCPAction)
  TWinSCPAction();
  void AfterExecute(bool result) override;

  std::shared_ptr<TStrings> Arguments = New<TStrings>();  // $1$, $2$ and so on in the script
  TWinSCPScriptSource Source = TWinSCPScriptSource::ssScript;
  std::string Script;
  TFileName ScriptFile;
  std::string UserName, HostName;
  int Port = 21;
  TWinSCPProtocol Protocol = TWinSCPProtocol::FTP;
  bool Passive = true;  // of FTP
  std::string EncryptedPassword;
  TFolderName LocalDirectory;
  std::string RemoteDirectory, HostKey;
  TFileName PrivateKeyFile, ClientCertificateFile;
  std::string ServerCertificate;
  std::string EncryptedPassPhrase;  // of the key or the certificate

 protected:
  std::string GetExecutable() override;
  bool BeforeGetCommandLine() override;
  bool GetCommandLine(TCommandLine& builder) override;
  bool LogWithGroups() override { return false; }

 private:
  bool SetVariables();
  bool WriteScript();
  bool AddArguments(TCommandLine& builder);

  std::string FScriptFile;  // of this run
};

}  // namespace Brantex
