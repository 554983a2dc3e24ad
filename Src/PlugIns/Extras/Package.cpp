#include "Core/Actions/Service.h"
#include "Core/Packages/LoadContext.h"
#include "PlugIns/Extras/EncryptPackageAction.h"

void MwRegister(Brantex::IPackageLoadContext& context) {
  using namespace Brantex;
  ActionService().RegisterAction<TMwForgebenchEncryptPkgAction>("Misc", "HEXPORTMWAP");
}
