#include "Core/Packages/LoadContext.h"

void MwRegister(Brantex::IPackageLoadContext&) {}
