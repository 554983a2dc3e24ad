// A package for trials: it offers the .NET actions that their own package does not.
#include "Core/Packages/LoadContext.h"
#include "PlugIns/DotNetFrameWork/UnofferedActions.h"

void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterUnofferedActions(context.GetIsIDE()); }
