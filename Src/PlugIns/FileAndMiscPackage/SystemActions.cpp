#include "Core/Options/Service.h"
#include "PlugIns/FileAndMiscPackage/FRunProg.h"
#include "PlugIns/FileAndMiscPackage/MwCloseProcessAction.h"
#include "PlugIns/FileAndMiscPackage/MwExtractFileVersionInfoAction.h"
#include "PlugIns/FileAndMiscPackage/MwIFCOMClassRegistered.h"
#include "PlugIns/FileAndMiscPackage/MwImageAction.h"
#include "PlugIns/FileAndMiscPackage/MwJPEGLosslessTransformAction.h"
#include "PlugIns/FileAndMiscPackage/MwMutexAction.h"
#include "PlugIns/FileAndMiscPackage/MwRegAction.h"
#include "PlugIns/FileAndMiscPackage/MwRobocopyAction.h"
#include "PlugIns/FileAndMiscPackage/MwRobocopyOptions.h"
#include "PlugIns/FileAndMiscPackage/MwRunScriptAction.h"
#include "PlugIns/FileAndMiscPackage/MwShellExecute.h"
#include "PlugIns/FileAndMiscPackage/MwXcopyAction.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

template <class... T>
static TActionClasses Classes() {
  return {&T::Class()...};
}

TActionClasses RegisterSystemActions() {
  RegisterRegistryConstants();
  OptionsService().RegisterOptions<TMwRobocopyOptions>();
  return Classes<TRunProgramAction, TRunDosCMDAction, TMwScriptAction, TMwCloseProcessAction, TMwIfCOMClassRegistered, TMwShellExecute,
                 TMwMutexAction, TReadRegValueAction, TSetRegValueAction, TDeleteRegValueAction, TMwExtractFileVerInfoAction,
                 TMwXCopyAction, TMwRobocopyCopyAction, TMwRobocopyJobAction, TMwRobocopyMoveAction, TMwRobocopyMirrorAction,
                 TMwImagesAction, TMwJPEGLosslessTransformAction>();
}

}  // namespace Brantex
