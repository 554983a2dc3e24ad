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
    Row<TMwAssemblyInfoUpdaterAction>(".Net Tools", "", "TAssemblyInfoUpdaterFrame TAssemblyInfoUpdaterEntriesFrame"),
    Row<TAssemblyInfoToPropSetAction>(".Net Tools", "", "TAssemblyInfoToPropSetFrame"),
    Row<TMwCSharpCompilerAction>(".Net Tools", "",
                                 "TCSharpCompilerMainFrame TCSharpCompilerDebuggingFrame TCSharpCompilerAssembliesFrame "
                                 "TCSharpCompilerOptionsFrame TCSharpCompilerResourcesFrame"),
    Row<TMwVBDotNetCompilerAction>(".Net Tools", "",
                                   "TVBDOTNETCompilerMainFrame TVBDotNetDebuggingFrame TVBDotNetCompilerAssembliesFrame "
                                   "TVBDotNetCompilerOptionsFrame TVBDotNetCompilerResourcesFrame"),
    Row<TMwJSharpCompilerAction>(".Net Tools", "",
                                 "TJSharpCompilerMainFrame TJSharpCompilerDebuggingFrame TJSharpCompilerAssembliesFrame "
                                 "TJSharpCompilerOptionsFrame TJSharpCompilerResourcesFrame"),
    Row<TMwCSProjCompilerAction>(".Net Tools", "", "TProjectCompilerFrame"),
    Row<TMwVBProjCompilerAction>(".Net Tools", "", "TVBProjPropertyPage"),
    Row<TMwJSProjCompilerAction>(".Net Tools", "", "TJSharpPropertyPage"),
    Row<TMwBorlandCSBuilderProjCompilerAction>(".Net Tools", "", "TCSharpBuilderPropertyPage"),
    Row<TMSBuildAction>(".Net Tools", "", "TMSBuildProjectFrame TMSBuildPropertyFrame"),
    Row<TMwNUnitAction>(".Net Tools", "", "TNUnitActionFrame TNUnitActionOptionFrame"),
    Row<TNAntAction>(".Net Tools", "", "TNAntFrame"),
    Row<TMwNDocAction>(".Net Tools", "", "TNDOCFrame TNDocDocumenterFrame"),
    Row<TMwFxCopAction>(".Net Tools", "",
                        "TFrameFxCopTargets TFrameFxCopRules TFrameFxCopAdditional TFrameFxCopTypesAndMembers TFrameFxCopOptions"),
    Row<TMwDotfuscatorAction>(".Net Tools", "", "TDotfuscatorFrame"),
    Row<TMwDemeanorAction>(".Net Tools", "", "TDemeanorPEFrame TDemeanorExcludeFrame"),
    Row<TMwXenoCodeAction>(".Net Tools", "", "TXenoCodeFrame TXenoCodeOptFrame"),
    Row<TMwSandCastleMRefBuilderAction>(".Net Tools", "", "TSandCastleMRefBuilderFrame TSandCastleMRefBuilderOptionsFrame"),
    Row<TMwSandCastleBuildAssemblerAction>(".Net Tools", "", "TSandCastleBuildAssemblerFrame"),
    Row<TMwSandCastleXslTransformAction>(".Net Tools", "", "TSandCastleXslTransformFrame TSandCastleXslTransformArgumentsFrame"),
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
