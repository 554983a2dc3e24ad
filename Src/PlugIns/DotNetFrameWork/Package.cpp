#include "PlugIns/DotNetFrameWork/Package.h"

#include "Core/Actions/ActionTypes.h"
#include "Core/Packages/LoadContext.h"
#include "PlugIns/DotNetFrameWork/MwASPNetCompilerAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetASPdotNETIISRegAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetGACAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetRegSvcsAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetRegasmAction.h"

namespace Brantex {
namespace {

// Lists of action types show this order. The package has more actions, which no project can hold as long as they don't stand here.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TASPIISRegGeneric>(".Net Tools", "RUNASPNETREGIIS", "TASPdotNetIISInstallFrame"),
    Row<TASPNetCompilerAction>(".Net Tools", "ASPNETCOMPILER", "TASPNetCompilerFrame TASPNetTargetFrame TASPNetStrongNameFrame"),
    Row<TGACInstallAction>(".Net Tools", "GACINSTALL", "TGACInstallFrame"),
    Row<TGACUninstallAction>(".Net Tools", "GACUNINSTALL", "TGACUninstallFrame"),
    Row<TGACListAction>(".Net Tools", "GACLIST", "TGACListFrame"),
    Row<TMwRegasmAction>(".Net Tools", "RUNREGASM", "TMwRegasmActionFrame"),
    Row<TRegsvcsAction>(".Net Tools", "REGSVCS", "TRegSvcsFrame TDotNetToolGenericVersionFrame"),
};

}  // namespace

void RegisterDotNetPackage(bool isIDE) { RegisterActionTypes(kActionTypes, isIDE); }

}  // namespace Brantex

void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterDotNetPackage(context.GetIsIDE()); }
