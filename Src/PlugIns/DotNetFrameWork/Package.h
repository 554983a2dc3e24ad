#pragma once

namespace Brantex {

// What MwRegister does. The names of the editor pages are only registered for an editor host.
void RegisterDotNetPackage(bool isIDE);

}  // namespace Brantex
