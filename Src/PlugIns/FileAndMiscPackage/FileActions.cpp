#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

// Files and folders.
TActionClasses RegisterFileActions() { return {&TCopyFilesAction::Class(), &TMoveFilesAction::Class()}; }

}  // namespace Brantex
