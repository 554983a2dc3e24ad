#pragma once
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

// The action classes that each part of the package brings, in any order: the table in Package.cpp gives them their places. What else a part
// registers (script constants, options) it registers here too.
using TActionClasses = std::vector<const TClass*>;
TActionClasses RegisterFileActions();
TActionClasses RegisterTextActions();
TActionClasses RegisterSystemActions();

// What MwRegister does. The names of the editor pages are only registered for an editor host.
void RegisterFilePackage(bool isIDE);

}  // namespace Brantex
