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
  std::string GetFormattedDescription() override { return DescriptionWith("- [" + LocalFile + "] <- [" + RemoteFile + "]"); }
  std::string RemoteFile;
  TFileName LocalFile;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPDownloadFilesAction : public TSFTPDownloadBaseAction {
 public:
  CORVANE_CLASS(TSFTPDownloadFilesAction)
  std::string GetFormattedDescription() override {
    return DescriptionWith(" - [" + LocalPath + "] <- [" + RemotePath + "(" + RemoteMask + ")]");
  }
  TFolderName LocalPath;
  std::string RemotePath, RemoteMask;
  bool Recursive = false;
  TSFTPCaseConversion CaseConvert = TSFTPCaseConversion::ccNone;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

}  // namespace Brantex
