#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// For every action that can go through a proxy; only FTP knows several types of them.
class TInternetProxyFrame : public TPropertyPage {
 protected:
  explicit TInternetProxyFrame(std::string pageName) : TPropertyPage(std::move(pageName)) {
    Heading("Proxy");
    Check("chkUseProxy", "Use proxy server", "UseProxy");
    BeginPanel("panProxy");
    Edit("txtServer", "Server", "ProxyServer");
    Spin("spPort", "Port", "ProxyPort").Range(0, 65000).Beside();
    Edit("txtUsername", "Username", "ProxyUsername");
    Password("txtPassword", "Password", "ProxyCookie").Beside();
    DropDown("cbProxyType", "Proxy type", "ProxyType").WithItems({"None", "UserSite", "Site", "Open", "UserPass", "Transparent"});
    EndPanel();
  }
  void Rules(const TControl* changed) override {
    const TControl& use = Find("chkUseProxy");
    TControl& port = Find("spPort");
    if (changed == &use && port.Value.ToInt64() == 0) port.Value = 80;
    Find("panProxy").Enabled = use.On();
  }
};

}  // namespace Brantex
