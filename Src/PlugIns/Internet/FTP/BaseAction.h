#pragma once
#include "PlugIns/Internet/FTP/ConnectionObject.h"

namespace Brantex {

// Base of the steps over an FTP connection: finds it by its name, holds it for the time of the step, and connects it again when told to.
class TFTPBaseAction : public TConnectionUser {
 public:
  CORVANE_CLASS(TFTPBaseAction)
  bool Execute() override;
  void Terminate() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ConnectionName + " ]"; }

  TConnectionName ConnectionName;
  bool AutoReConnect = false, DetailedLogging = false;

 protected:
  virtual bool DoFTPOperation(TFTPConnectObject& connection) = 0;
  std::string DescriptionWith(const std::string& value) { return TFTPBaseAction::GetFormattedDescription() + " [ " + value + " ]"; }
  bool IsAborted();       // as IsEnding; says so once
  void EndAtTimeLimit();  // which has told it already
  // Runs a request; its failure is logged behind a text of its own, and the file behind that where the text doesn't name it.
  bool Attempt(const std::string& failure, const std::function<void()>& request, const std::string& file = {});

 private:
  bool EnsureConnected(TFTPConnectObject& connection);
  std::atomic<bool> FToldAbort = false;
  std::atomic<bool> FIsWorking = false;
};

}  // namespace Brantex
