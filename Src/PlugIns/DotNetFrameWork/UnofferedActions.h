#pragma once
#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "PlugIns/DotNetFrameWork/AssemblyInfo/MwAssemblyInfoToPropertySetAction.h"
#include "PlugIns/DotNetFrameWork/AssemblyInfo/MwAssemblyInfoUpdaterAction.h"
#include "PlugIns/DotNetFrameWork/Compilers/MwProjectCompilers.h"
#include "PlugIns/DotNetFrameWork/MSBuild/MwMSBuildAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetComRefAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetMageAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetSNAction.h"
#include "PlugIns/DotNetFrameWork/MwDotNetTLBActions.h"
#include "PlugIns/DotNetFrameWork/MwMSILAssembler.h"
#include "PlugIns/DotNetFrameWork/MwNGen20Actions.h"
#include "PlugIns/DotNetFrameWork/MwResgenAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwDemeanorAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwDotfuscatorAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwFxCopAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNAnt.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNDocAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNUnitAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwSandCastleActions.h"
#include "PlugIns/DotNetFrameWork/Tools/MwXenoCodeAction.h"

namespace Brantex {

// Actions that the package has but does not offer. Tests make them known, and so does the package for trials (Src/DotNetToolActions.cpp).
inline constexpr TActionTypeRow kUnofferedSDKActions[] = {
    Row<TSNGenerateKeyPair>(".Net Tools", "", "TSNGenerateKeyPairFrame"),
    Row<TSNVerifyAssembly>(".Net Tools", "", "TSNVerifySNFrame"),
    Row<TSNInstallKeyPair>(".Net Tools", "", "TSNInstallKeyPairFrame"),
    Row<TSNGenericSN>(".Net Tools", "", "TSNGenericFrame"),
    Row<TSNExtractPublicKey>(".Net Tools", "", "TSNExtractKeyFrame"),
    Row<TSNResignAssembly>(".Net Tools", "", "TSNResignFrame"),
    Row<TALGenericAL>(".Net Tools", "", "TALGenericFrame"),
    Row<TTLBExportAction>(".Net Tools", "", "TTLBExportFrame"),
    Row<TTLBImportAction>(".Net Tools", "", "TTLBImportFrame TTLBImportSNFrame TTLBImportReferencesFrame TTLBImpLoggingFrame"),
    Row<TMwDotNetComReferenceFixAction>(".Net Tools", "", "TDotNetComRefFrame"),
    Row<TMwMageAction>(".Net Tools", "", "TMwMageActionFrame TMwMageModeFrame"),
    Row<TMwResGenAction>(".Net Tools", "", "TResGenFrame TResGenInputFrame"),
    Row<TMwNGen20InstallAction>(".Net Tools", "", "TNGen20AssemblyFrame TNGen20OptionsFrame"),
    Row<TMwNGen20UninstallAction>(".Net Tools", "", "TNGen20AssemblyFrame TNGen20OptionsFrame"),
    Row<TMwNGen20UpdateAction>(".Net Tools", "", "TNGen20UpdateFrame"),
    Row<TMwMSILAssemblerAction>(".Net Tools", "", "TMSILAssemblerFrame"),
};
inline constexpr TActionTypeRow kUnofferedToolActions[] = {
    Row<TMwAssemblyInfoUpdaterAction>(".Net Tools", ""),
    Row<TAssemblyInfoToPropSetAction>(".Net Tools", ""),
    Row<TMwCSharpCompilerAction>(".Net Tools", ""),
    Row<TMwVBDotNetCompilerAction>(".Net Tools", ""),
    Row<TMwJSharpCompilerAction>(".Net Tools", ""),
    Row<TMwCSProjCompilerAction>(".Net Tools", ""),
    Row<TMwVBProjCompilerAction>(".Net Tools", ""),
    Row<TMwJSProjCompilerAction>(".Net Tools", ""),
    Row<TMwBorlandCSBuilderProjCompilerAction>(".Net Tools", ""),
    Row<TMSBuildAction>(".Net Tools", ""),
    Row<TMwNUnitAction>(".Net Tools", ""),
    Row<TNAntAction>(".Net Tools", ""),
    Row<TMwNDocAction>(".Net Tools", ""),
    Row<TMwFxCopAction>(".Net Tools", ""),
    Row<TMwDotfuscatorAction>(".Net Tools", ""),
    Row<TMwDemeanorAction>(".Net Tools", ""),
    Row<TMwXenoCodeAction>(".Net Tools", ""),
    Row<TMwSandCastleMRefBuilderAction>(".Net Tools", ""),
    Row<TMwSandCastleBuildAssemblerAction>(".Net Tools", ""),
    Row<TMwSandCastleXslTransformAction>(".Net Tools", ""),
};

inline void RegisterUnofferedActions(bool isIDE) {
  RegisterActionTypes(kUnofferedSDKActions, isIDE);
  RegisterActionTypes(kUnofferedToolActions, isIDE);
  static const bool hasOptions = [] {
    TOptionsService& options = OptionsService();
    options.RegisterOptions<TMwNUnitOptions>();
    options.RegisterOptions<TMwNAntOptions>();
    options.RegisterOptions<TMwNDocOptions>();
    options.RegisterOptions<TMwFxCopOptions>();
    options.RegisterOptions<TMwDotfuscatorOptions>();
    options.RegisterOptions<TMwDemeanorOptions>();
    options.RegisterOptions<TMwXenoCodeOptions>();
    options.RegisterOptions<TMwSandCastleOptions>();
    return true;
  }();
  (void)hasOptions;
}

}  // namespace Brantex
