#include "PlugIns/FileAndMiscPackage/FileChecksumActions.h"
#include "PlugIns/FileAndMiscPackage/FileHashAction.h"
#include "PlugIns/FileAndMiscPackage/MwCheckFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwCleanDirectoryAction.h"
#include "PlugIns/FileAndMiscPackage/MwConcatFilesAction.h"
#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"
#include "PlugIns/FileAndMiscPackage/MwDeleteFilesAction.h"
#include "PlugIns/FileAndMiscPackage/MwDirectoryActions.h"
#include "PlugIns/FileAndMiscPackage/MwDiskInfoAction.h"
#include "PlugIns/FileAndMiscPackage/MwFileAttrib.h"
#include "PlugIns/FileAndMiscPackage/MwFileCompare.h"
#include "PlugIns/FileAndMiscPackage/MwFileSetCopyMove.h"
#include "PlugIns/FileAndMiscPackage/MwGetFileSizeAction.h"
#include "PlugIns/FileAndMiscPackage/MwRenameActions.h"
#include "PlugIns/FileAndMiscPackage/MwTouchFile.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

template <class... T>
static TActionClasses Classes() {
  return {&T::Class()...};
}

TActionClasses RegisterFileActions() {
  return Classes<TCopyFilesAction, TMoveFilesAction, TDeleteFilesAction, TCreateDirectoryAction, TDeleteDirectoryAction,
                 TCleanDirectoryAction, TMwMoveDirectoryAction, TRenameDirAction, TSetFileAttributesAction, TTouchFilesAction,
                 TFileExistsAction, TConcatAction, TMwGetFileSizeAction, TDiskInfoAction, TMwFileCRCAction, TMwFileMD5Action,
                 TFileHashAction, TMwFileCompareAction, TMwFileSetCopyMoveAction>();
}

}  // namespace Brantex
