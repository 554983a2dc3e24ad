// A package for trials: it offers the .NET actions that their own package holds back.
#include "Core/Packages/LoadContext.h"
#include "PlugIns/DotNetFrameWork/TestActionTypes.h"

void MwRegister(Brantex::IPackageLoadContext&) { Brantex::Test::RegisterCarriedActions(); }
