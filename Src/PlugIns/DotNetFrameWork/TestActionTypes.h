#pragma once
#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "PlugIns/DotNetFrameWork/AssemblyInfo/MwAssemblyInfoToPropertySetAction.h"
#include "PlugIns/DotNetFrameWork/AssemblyInfo/MwAssemblyInfoUpdaterAction.h"
#include "PlugIns/DotNetFrameWork/Compilers/MwProjectCompilers.h"
#include "PlugIns/DotNetFrameWork/MSBuild/MwMSBuildAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwDemeanorAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwDotfuscatorAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwFxCopAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNAnt.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNDocAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwNUnitAction.h"
#include "PlugIns/DotNetFrameWork/Tools/MwSandCastleActions.h"
#include "PlugIns/DotNetFrameWork/Tools/MwXenoCodeAction.h"

namespace Brantex::Test {

// The package holds these actions and offers none of them. Tests and the package for trials (Src/DotNetToolActions.cpp) make them known.
inline void RegisterCarriedActions() {
  constexpr const char* kCategory = ".Net Tools";
  static constexpr TActionTypeRow kActionTypes[] = {
      Row<TMwAssemblyInfoUpdaterAction>(kCategory, ""),
      Row<TAssemblyInfoToPropSetAction>(kCategory, ""),
      Row<TMwCSharpCompilerAction>(kCategory, ""),
      Row<TMwVBDotNetCompilerAction>(kCategory, ""),
      Row<TMwJSharpCompilerAction>(kCategory, ""),
      Row<TMwCSProjCompilerAction>(kCategory, ""),
      Row<TMwVBProjCompilerAction>(kCategory, ""),
      Row<TMwJSProjCompilerAction>(kCategory, ""),
      Row<TMwBorlandCSBuilderProjCompilerAction>(kCategory, ""),
      Row<TMSBuildAction>(kCategory, ""),
      Row<TMwNUnitAction>(kCategory, ""),
      Row<TNAntAction>(kCategory, ""),
      Row<TMwNDocAction>(kCategory, ""),
      Row<TMwFxCopAction>(kCategory, ""),
      Row<TMwDotfuscatorAction>(kCategory, ""),
      Row<TMwDemeanorAction>(kCategory, ""),
      Row<TMwXenoCodeAction>(kCategory, ""),
      Row<TMwSandCastleMRefBuilderAction>(kCategory, ""),
      Row<TMwSandCastleBuildAssemblerAction>(kCategory, ""),
      Row<TMwSandCastleXslTransformAction>(kCategory, ""),
  };
  TOptionsService& options = OptionsService();
  options.RegisterOptions<TMwNUnitOptions>();
  options.RegisterOptions<TMwNAntOptions>();
  options.RegisterOptions<TMwNDocOptions>();
  options.RegisterOptions<TMwFxCopOptions>();
  options.RegisterOptions<TMwDotfuscatorOptions>();
  options.RegisterOptions<TMwDemeanorOptions>();
  options.RegisterOptions<TMwXenoCodeOptions>();
  options.RegisterOptions<TMwSandCastleOptions>();
  RegisterActionTypes(kActionTypes, false);
}

}  // namespace Brantex::Test
