#include "PlugIns/Internet/Package.h"

#include "Core/Actions/ActionTypes.h"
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

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TEmailAction>("Internet", "MWEMAIL",
                      "TEmailOptionsFrame TEmailWhoFrame TRecipientsFrame TBodyFrame TAttachmentsFrame TCopyToFrame TBlindCopyToFrame "
                      "TReplyToFrame"),
    Row<TMwInetHTTPGetAction>("Internet", "MWHTTP", "TInetHTTPGetFrame THTTPProxyFrame"),
    Row<TTelnetClientAction>("Internet", "MWTELNET", "TMwTelnetOptFrame TMwTelnetScrptFrame"),
    Row<TICQAction>("Internet", "HICQ", "TICQFrame"),
    Row<TMwNNTPAction>("Internet", "HNNTP", "TNNTPFrame TBodyFrame TAttachmentsFrame"),
    Row<TWinSCPAction>("Internet", "WINSCP", "TWinSCPActionFrame TWinSCPScriptFrame"),
};

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  TSerializationRegistry::RegisterClasses<TMwEmailAddress, TMwAddressList, TTelnetScriptItem>();
  OptionsService().RegisterOptions<TMwEmailOptions>();
  OptionsService().RegisterOptions<TWinSCPOptions>();
  CoreScriptingService().RegisterConstant("emNormal", 0);
  CoreScriptingService().RegisterConstant("emIndividual", 1);
  CoreScriptingService().RegisterEnumeration<TIdUseTLS>();
  RegisterActionTypes(kActionTypes, isIDE);
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
