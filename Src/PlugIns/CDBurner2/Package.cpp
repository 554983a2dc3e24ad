#include "PlugIns/CDBurner2/Package.h"

#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoadContext.h"
#include "PlugIns/CDBurner2/CDOptions.h"
#include "PlugIns/CDBurner2/DiscActions.h"
#include "PlugIns/CDBurner2/ImageAction.h"

namespace Brantex {

// Lists of action types show this order.
static constexpr TActionTypeRow kActionTypes[] = {
    Row<TMwCDBurnCDAction>("CD/DVD Burning", "BURNCD", "TBurnCDFrame TCDFileSelectionFrame"),
    Row<TMwCDCreateISOAction>("CD/DVD Burning", "CREATEISO", "TCreateISOFrame TCDFileSelectionFrame"),
    Row<TMwCDBurnISOAction>("CD/DVD Burning", "BURNISO", "TBurnISOFrame"),
    Row<TMwCDCheckReadyAction>("CD/DVD Burning", "CDREADY", "TCheckDiscFrame"),
    Row<TMwCDEraseCDRWAction>("CD/DVD Burning", "ERASECDRW", "TEraseCDRWFrame"),
};

void RegisterDiscPackage(bool isIDE) {
  OptionsService().RegisterOptions<TMwCDOptions>();
  RegisterActionTypes(kActionTypes, isIDE);
}

}  // namespace Brantex

void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterDiscPackage(context.GetIsIDE()); }
