#pragma once
#include <string>

namespace Brantex {

// Projects from Windows name drives ("D:/") and shares ("//server/share"), of which no folder may be made here: a backup would seem to be on another
// machine. A share that is there is a folder like others; else this raises EFCreateError, as all do that write files or make folders.
void CheckPlace(const std::string& path);

}  // namespace Brantex
