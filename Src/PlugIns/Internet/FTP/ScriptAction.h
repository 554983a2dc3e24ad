#pragma once
#include "PlugIns/Internet/FTP/ConnectAction.h"

// The older FTP action: one login for a short script of its own. Projects that have it go on as they are.
namespace Brantex {

class TFTPAction;

class TFTPScriptItem : public TSerializableObject {
 public:
  CORVANE_CLASS(TFTPScriptItem)
  virtual void Perform(TFTPAction& action, TFTPConnectObject& connection) {}
  bool IgnoreError = false, Enabled = true;
};

class TFTPScriptIntoVariable : public TFTPScriptItem {
 public:
  CORVANE_CLASS(TFTPScriptIntoVariable)
  TVariableName VariableName;
};

class TFTPScriptRemoteDir : public TFTPScriptItem {
 public:
  CORVANE_CLASS(TFTPScriptRemoteDir)
  std::string RemoteDir;
};

class TFTPScriptRemoteFile : public TFTPScriptItem {
 public:
  CORVANE_CLASS(TFTPScriptRemoteFile)
  std::string RemoteFile;
};

class TFTPScriptGetCurrentDir : public TFTPScriptIntoVariable {
 public:
  CORVANE_CLASS(TFTPScriptGetCurrentDir)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptChangeDir : public TFTPScriptRemoteDir {
 public:
  CORVANE_CLASS(TFTPScriptChangeDir)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptChangeDirUp : public TFTPScriptItem {
 public:
  CORVANE_CLASS(TFTPScriptChangeDirUp)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptListDir : public TFTPScriptIntoVariable {
 public:
  CORVANE_CLASS(TFTPScriptListDir)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
  std::string Spec;
  bool Details = false;
};

class TFTPScriptMakeDir : public TFTPScriptRemoteDir {
 public:
  CORVANE_CLASS(TFTPScriptMakeDir)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptDeleteDir : public TFTPScriptRemoteDir {
 public:
  CORVANE_CLASS(TFTPScriptDeleteDir)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptFileSize : public TFTPScriptRemoteFile {
 public:
  CORVANE_CLASS(TFTPScriptFileSize)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
  TVariableName VariableName;
};

class TFTPScriptDeleteFile : public TFTPScriptRemoteFile {
 public:
  CORVANE_CLASS(TFTPScriptDeleteFile)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

class TFTPScriptRenameFile : public TFTPScriptRemoteFile {
 public:
  CORVANE_CLASS(TFTPScriptRenameFile)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
  std::string NewName;
};

class TFTPScriptUploadFile : public TFTPScriptRemoteFile {
 public:
  CORVANE_CLASS(TFTPScriptUploadFile)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
  TFileName LocalFile;
  bool CompareFileSize = false;

 private:
  void Upload(TFTPAction& action, TFTPConnectObject& connection, const std::string& source, const std::string& target);
};

class TFTPScriptDownloadFile : public TFTPScriptUploadFile {
 public:
  CORVANE_CLASS(TFTPScriptDownloadFile)
  void Perform(TFTPAction& action, TFTPConnectObject& connection) override;
};

void RegisterFTPScriptItems();

class TFTPAction : public TConnectionUser {
 public:
  CORVANE_CLASS(TFTPAction)
  void GetHiddenProperties(TStrings& list) override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  // The action's own settings; with UseGlobalOptions those of the machine take their place in a run.
  std::string Host, UserID;
  TSecretText Password;
  int Port = 21;
  bool UseGlobalOptions = false, Passive = false, DetailedLogging = false;
  TIdFTPTransferType TransferType = TIdFTPTransferType::ftBinary;
  bool UseProxy = false;
  std::string ProxyUsername, ProxyServer;
  TSecretText ProxyPassword;
  int ProxyPort = 0;
  TIdFtpProxyType ProxyType = TIdFtpProxyType::fpcmNone;
  std::vector<std::shared_ptr<TFTPScriptItem>> Items;

  // For the items.
  void Store(const TVariableName& variable, const TVariant& value) { SetVariable(variable, value); }  // if there is such a variable
  void Begin(const std::string& step);                                                                // as the log and a failure name it
  void EnterFolder(const std::string& folder);  // tells of the folder in which the connection is now
  const std::string& CurrentFolder() const { return FFolder; }
  void RunEvent(const std::string& name, std::initializer_list<std::pair<const char*, TVariant>> values = {});

 private:
  bool Configure(TFtpSettings& settings);
  bool Connect(TFTPConnectObject& connection);
  bool Play(TFTPConnectObject& connection);
  void HookProgress(TFTPConnectObject& connection);

  std::string FFolder = "/", FStep;
};

}  // namespace Brantex
