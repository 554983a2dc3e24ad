#include "Core/Actions/ActionTypes.h"
#include "Core/Packages/LoadContext.h"
#include "PlugIns/Extras/EncryptPackageAction.h"
#include "PlugIns/Extras/FileDependencyAction.h"
#include "PlugIns/Extras/SpellCheckAction.h"

namespace Brantex {
namespace {

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TFileDependencyAction>("Files & Directories", "FILEDEP", "TDependencyFileFrame TDependencyDateFrame"),
    Row<TMwSpellCheckAction>("Misc", "HSPELL", "TSpellCheckSourceFrame TSpellCheckOptionsFrame TSpellCheckDictionaryFrame"),
    Row<TMwForgebenchEncryptPkgAction>("Misc", "HEXPORTMWAP", "TForgebenchEncryptPkgFrame"),
};

}  // namespace
}  // namespace Brantex

void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterActionTypes(Brantex::kActionTypes, context.GetIsIDE()); }
