#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// What a step over a named connection asks for first.
class TConnectionStepPage : public TPropertyPage {
 public:
  void ReadActionData(TMwAction& action) override {
    TPropertyPage::ReadActionData(action);
    Find("lblNoConnection").Visible = Find("cbConnection").Items.empty();
  }

 protected:
  TConnectionStepPage(std::string pageName, const std::string& category, const std::string& connectAction)
      : TPropertyPage(std::move(pageName)) {
    DropDown("cbConnection", "Connection", "ConnectionName").Connections(category);
    Note("lblNoConnection", "There is none yet: an action \"" + connectAction + "\" goes before this one.");
  }
};

class TFTPStepPage : public TConnectionStepPage {
 protected:
  explicit TFTPStepPage(std::string pageName, std::string heading = {})
      : TConnectionStepPage(std::move(pageName), "FTPConnection", "FTP Connect") {
    if (!heading.empty()) Heading(std::move(heading));
  }
  void Reconnect() { Check("chkAutoReconnect", "Auto reconnect if disconnected.", "AutoReConnect"); }
  void DetailedLogging() { Check("chkDetailedLogging", "Detailed FTP logging", "DetailedLogging"); }
  void Common() { Reconnect(), DetailedLogging(); }
};

class TSFTPStepPage : public TConnectionStepPage {
 protected:
  explicit TSFTPStepPage(std::string pageName, std::string reconnect = "Reconnect if not connected")
      : TConnectionStepPage(std::move(pageName), "SFTP", "SFTP Connect") {
    if (!reconnect.empty()) Check("chkReconnect", std::move(reconnect), "AutoReConnect");
  }
  void Overwrite(std::string_view property = "Overwrite") { Check("chkOverwrite", "Overwrite", property); }
  void CaseConversion() { DropDown("cbCaseConvert", "Case conversion", "CaseConvert"); }
};

}  // namespace Brantex
