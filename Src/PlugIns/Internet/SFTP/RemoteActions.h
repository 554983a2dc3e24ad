#pragma once
#include "PlugIns/Internet/SFTP/BaseAction.h"

// Steps that change or look at the server's files without moving their content.
namespace Brantex {

class TSFTPCreateDirectoryAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPCreateDirectoryAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + NewDirectoryName + "]"); }
  std::string NewDirectoryName;
  bool FailIfDirectoryExists = false;
  bool UserReadPermission = true, UserWritePermission = true, UserExecutePermission = true;
  bool GroupReadPermission = true, GroupWritePermission = true, GroupExecutePermission = true;
  bool OtherReadPermission = true, OtherWritePermission = true, OtherExecutePermission = true;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;

 private:
  uint32_t Permissions() const;
};

class TSFTPRemoveFileAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPRemoveFileAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + RemoteFile + "]"); }
  std::string RemoteFile;
  bool FailIfFileNotFound = true;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPRemoveFilesAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPRemoveFilesAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + RemotePath + "(" + RemoteMask + ")]"); }
  std::string RemotePath, RemoteMask;
  bool CaseSensitive = false, Recursive = false;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPRenameFileAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPRenameFileAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + OldRemoteFile + "] -> [" + NewRemoteFile + "]"); }
  std::string OldRemoteFile, NewRemoteFile;
  bool Overwrite = false;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPCopyRemoteFileAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPCopyRemoteFileAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + Source + "] -> [" + Destination + "]"); }
  std::string Source, Destination;
  bool AllowOverwrite = false;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPRemoveDirectoryAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPRemoveDirectoryAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + Path + "]"); }
  std::string Path;
  bool FailIfNotEmpty = true;
  bool GetRecursive() const { return !FailIfNotEmpty; }
  void SetRecursive(bool value) { FailIfNotEmpty = !value; }

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPCreateSymlinkAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPCreateSymlinkAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + LinkPath + "] -> [" + TargetPath + "]"); }
  std::string LinkPath, TargetPath;
  bool FailIfLinkExists = true;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPListFilesAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPListFilesAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + RemotePath + "(" + RemoteMask + ")]"); }
  bool Validate(TMwActionValidationError& error) override;
  std::string RemotePath, RemoteMask = "*.*";
  bool CaseSensitive = false, LongFileNames = false, Recursive = false, IncludeDirectories = true, IncludeFiles = true;
  TVariableName LogListingToVariable;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPQueryAvailableSpaceAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPQueryAvailableSpaceAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + Path + "]"); }
  std::string Path;
  TVariableName BytesOnDeviceVariable, UnusedBytesOnDeviceVariable, BytesAvailableToUserVariable, UnusedBytesAvailableToUserVariable,
      BytesPerAllocationUnitVariable;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPQueryHomeDirectoryAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPQueryHomeDirectoryAction)
  std::string GetFormattedDescription() override { return DescriptionWith(" - [" + UserName + "]"); }
  std::string UserName;
  TVariableName HomeDirPath;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

}  // namespace Brantex
