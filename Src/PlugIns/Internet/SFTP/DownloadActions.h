#pragma once
#include "PlugIns/Internet/SFTP/BaseAction.h"

namespace Brantex {

class TSFTPDownloadBaseAction : public TSFTPBaseAction {
 public:
  CORVANE_CLASS(TSFTPDownloadBaseAction)
  bool Overwrite = true;
  int GetDownloadMode() const { return 0; }
  void SetDownloadMode(int value) { Overwrite = value != 1; }
};

class TSFTPDownloadFileAction : public TSFTPDownloadBaseAction {
 public:
  CORVANE_CLASS(TSFTPDownloadFileAction)
  std::string GetActionName() const override { return "SFTP Download File"; }
  std::string GetFormattedDescription() override { return DescriptionWith("- [" + LocalFile + "] <- [" + RemoteFile + "]"); }
  int GetHelpTopicID() override { return 9720; }
  std::string RemoteFile, LocalFile;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPDownloadFilesAction : public TSFTPDownloadBaseAction {
 public:
  CORVANE_CLASS(TSFTPDownloadFilesAction)
  std::string GetActionName() const override { return "SFTP Download Files"; }
  std::string GetFormattedDescription() override {
    return DescriptionWith(" - [" + LocalPath + "] <- [" + RemotePath + "(" + RemoteMask + ")]");
  }
  int GetHelpTopicID() override { return 9730; }
  std::string LocalPath, RemotePath, RemoteMask;
  bool Recursive = false;
  TSFTPCaseConversion CaseConvert = TSFTPCaseConversion::ccNone;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

}  // namespace Brantex
