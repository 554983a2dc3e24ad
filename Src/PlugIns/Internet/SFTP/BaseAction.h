#pragma once
#include "PlugIns/Internet/SFTP/ConnectionObject.h"

namespace Brantex {

using PSFTPConnection = std::shared_ptr<TSFTPConnectionObject>;

// Base of the actions that use an SFTP connection. While they do, its lines go to their log.
class TSFTPConnectionUser : public TConnectionUser {
 public:
  CORVANE_CLASS(TSFTPConnectionUser)

 protected:
  bool Use(const PSFTPConnection& connection, const std::function<bool()>& operation);  // which the caller holds
};

// Base of the steps: finds the connection by its name, holds it for the time of the step, and connects it again when told to.
class TSFTPBaseAction : public TSFTPConnectionUser {
 public:
  CORVANE_CLASS(TSFTPBaseAction)
  bool Execute() override;

  TConnectionName ConnectionName;
  bool AutoReConnect = false;

 protected:
  virtual bool DoSFTPOperation(TSFTPConnectionObject& connection) = 0;
  std::string DescriptionWith(const std::string& suffix) { return TSFTPConnectionUser::GetFormattedDescription() + suffix; }
  // Runs a request and logs its failure behind a text; for one with the status `settled`, also the property that allows it.
  bool Attempt(const std::string& failure, const std::function<void()>& request, TSftpStatus settled = TSftpStatus::Ok,
               const char* wayOut = "");

 private:
  bool EnsureConnected(TSFTPConnectionObject& connection);
};

// A step whose user may choose that it connects again.
class TSFTPStepAction : public TSFTPBaseAction {
 public:
  CORVANE_CLASS(TSFTPStepAction)
};

class TSFTPDisconnectAction : public TSFTPBaseAction {
 public:
  CORVANE_CLASS(TSFTPDisconnectAction)

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;
};

class TSFTPCheckIfConnectedAction : public TSFTPStepAction {
 public:
  CORVANE_CLASS(TSFTPCheckIfConnectedAction)

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject&) override { return true; }
};

}  // namespace Brantex
