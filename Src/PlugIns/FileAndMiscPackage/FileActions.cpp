#include "PlugIns/FileAndMiscPackage/MwCleanDirectoryAction.h"
#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"
#include "PlugIns/FileAndMiscPackage/MwDeleteFilesAction.h"
#include "PlugIns/FileAndMiscPackage/MwDirectoryActions.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

template <class... T>
static TActionClasses Classes() {
  return {&T::Class()...};
}

TActionClasses RegisterFileActions() {
  return Classes<TCopyFilesAction, TMoveFilesAction, TDeleteFilesAction, TCreateDirectoryAction, TDeleteDirectoryAction, TCleanDirectoryAction>();
}

}  // namespace Brantex
