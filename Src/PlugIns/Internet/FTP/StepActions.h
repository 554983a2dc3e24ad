#pragma once
#include "PlugIns/Internet/FTP/BaseAction.h"

// The steps that are one command or two.
namespace Brantex {

class TFTPChangeDirAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPChangeDirAction)
  std::string GetFormattedDescription() override { return DescriptionWith(RemoteDir); }
  std::string RemoteDir;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPChangeUpAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPChangeUpAction)

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPCreateDirAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPCreateDirAction)
  std::string GetFormattedDescription() override { return DescriptionWith(NewDirectory); }
  std::string NewDirectory;
  bool NoFailIfDirExists = false;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPDeleteDirAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPDeleteDirAction)
  std::string GetFormattedDescription() override { return DescriptionWith(Directory); }
  std::string Directory;
  bool Recursive = false;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPDeleteFileAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPDeleteFileAction)
  std::string GetFormattedDescription() override { return DescriptionWith(FileName); }
  std::string FileName;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPRenameFileAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPRenameFileAction)
  std::string FileName, NewName;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPDisconnectAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPDisconnectAction)

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPGetFileSizeAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPGetFileSizeAction)
  std::string GetFormattedDescription() override { return DescriptionWith(FileName); }
  std::string FileName;
  TVariableName MwVariable;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPGetRemoteDirAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPGetRemoteDirAction)
  TVariableName MwVariable;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPListDirAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPListDirAction)
  std::string FileSpec;
  TVariableName MwVariable;
  bool ListToMwLog = false, DetailedListing = false;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPNoopAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPNoopAction)

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

class TFTPSendCMDAction : public TFTPBaseAction {
 public:
  CORVANE_CLASS(TFTPSendCMDAction)
  std::string GetFormattedDescription() override;
  void GetHiddenProperties(TStrings& list) override;  // the command too, when it holds a password
  std::string TheCMD, ResponseCode;

 protected:
  bool DoFTPOperation(TFTPConnectObject& connection) override;
};

// Runs its children when the connection had to be made anew.
class TFTPCheckIfConnectedAction : public TConnectionUser, public IDecisionAction {
 public:
  CORVANE_CLASS(TFTPCheckIfConnectedAction)
  TMwActionType GetActionType() override { return TMwActionType::atIfThenAction; }
  bool Execute() override;
  bool TestResult() override { return FWasLost; }
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;

  bool FailIfNotConnected = false;
  TConnectionName ConnectionName;

 private:
  bool Check(TFTPConnectObject& connection);
  bool Reconnect(TFTPConnectObject& connection);
  bool FWasLost = false;
};

}  // namespace Brantex
