#include "PlugIns/Internet/Package.h"

#include "Core/Actions/Service.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoadContext.h"
#include "Core/Scripting/Service.h"

#include "PlugIns/Internet/EmailAction.h"
#include "PlugIns/Internet/HTTPGetAction.h"
#include "PlugIns/Internet/ICQAction.h"
#include "PlugIns/Internet/NNTPAction.h"
#include "PlugIns/Internet/TelnetAction.h"
#include "PlugIns/Internet/WinSCPAction.h"

namespace Brantex {
namespace {

struct TActionTypeRow {
  const TClass& (*Class)();
  const char* Icon;
  const char* Pages;  // of the editor, in the order of their tabs
};

template <class T>
constexpr TActionTypeRow Row(const char* icon, const char* pages = "") {
  return {&T::Class, icon, pages};
}

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TEmailAction>("MWEMAIL",
                      "TEmailOptionsFrame TEmailWhoFrame TRecipientsFrame TBodyFrame TAttachmentsFrame TCopyToFrame TBlindCopyToFrame "
                      "TReplyToFrame"),
    Row<TMwInetHTTPGetAction>("MWHTTP", "TInetHTTPGetFrame THTTPProxyFrame"),
    Row<TTelnetClientAction>("MWTELNET", "TMwTelnetOptFrame TMwTelnetScrptFrame"),
    Row<TICQAction>("HICQ", "TICQFrame"),
    Row<TMwNNTPAction>("HNNTP", "TNNTPFrame TBodyFrame TAttachmentsFrame"),
    Row<TWinSCPAction>("WINSCP", "TWinSCPActionFrame TWinSCPScriptFrame"),
};

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  TSerializationRegistry::RegisterClasses<TMwEmailAddress, TMwAddressList, TTelnetScriptItem>();
  OptionsService().RegisterOptions<TMwEmailOptions>();
  OptionsService().RegisterOptions<TWinSCPOptions>();
  CoreScriptingService().RegisterConstant("emNormal", 0);
  CoreScriptingService().RegisterConstant("emIndividual", 1);
  CoreScriptingService().RegisterEnumeration<TIdUseTLS>();
  for (const TActionTypeRow& row : kActionTypes) {
    ActionService().RegisterAction("Internet", row.Class(), row.Icon);
    if (isIDE && *row.Pages) ActionService().RegisterPropertyPages(row.Class(), Text::Split(row.Pages, ' '));
  }
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
