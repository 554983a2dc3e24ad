#include "Core/Init.h"

#include "Core/ActionScript.h"
#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/OutputMonitor.h"
#include "Core/Actions/Register.h"
#include "Core/Actions/Root.h"
#include "Core/Project/Project.h"
#include "Core/Scripting/ActionScriptRunner.h"
#include "Core/Scripting/Functions.h"
#include "Core/Scripting/ScriptEngines.h"
#include "Core/Stepping/Target.h"
#include "Core/Variables/Namespace.h"
#include "Core/Variables/TargetParamValues.h"
#include "Core/Variables/Variable.h"

namespace Brantex {

void InitCore() {
  static bool initialised = false;
  if (std::exchange(initialised, true)) return;
  TSerializationRegistry::RegisterClasses<TSerializableObject, TBuildScript, TRootAction, TMwActionOutputMonitor>();
  TVariable::RegisterTypes();
  TTargetParamValueList::RegisterTypes();
  TVariableNamespace::RegisterTypes();
  TTargetCollection::RegisterTypes();
  TMwProject::RegisterTypes();
  RegScriptEngines();
  RegisterScriptFunctions();
  SetActionScripts(NewActionScriptRunner());
  RegisterCoreActions();
}

void ShutDownCore() {}

void StartCore() { InitCore(); }

}  // namespace Brantex
