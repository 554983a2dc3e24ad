#include "PlugIns/FileAndMiscPackage/MwCreateTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwReadTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwTextFind.h"
#include "PlugIns/FileAndMiscPackage/MwWriteToTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

template <class... T>
static TActionClasses Classes() {
  return {&T::Class()...};
}

TActionClasses RegisterTextActions() {
  return Classes<TMwTextFindAction, TMwCreateTextFileAction, TMwReadTextFileAction, TMwWriteToTextFileAction, TFileIterator>();
}

}  // namespace Brantex
