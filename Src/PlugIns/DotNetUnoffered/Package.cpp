#include "Core/Packages/LoadContext.h"
#include "PlugIns/DotNetTools/Package.h"

void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterUnofferedActions(context.GetIsIDE()); }
