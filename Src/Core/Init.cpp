#include "Core/Init.h"

#include "Core/Actions/ActionScript.h"
#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/Custom/Service.h"
#include "Core/Actions/OutputMonitor.h"
#include "Core/AntiRecursionStack.h"
#include "Core/BuiltInActions/Register.h"
#include "Core/BuiltInActions/System/MetricsActions.h"
#include "Core/Context/DravelinContext.h"
#include "Core/Metrics/Registry.h"
#include "Core/Options/Crypto.h"
#include "Core/Options/General.h"
#include "Core/Options/Logging.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoaderService.h"
#include "Core/Project/Project.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/ProjectObjects/FileSets/Objects.h"
#include "Core/ProjectObjects/PropertySets/Registry.h"
#include "Core/ProjectObjects/XMLObject.h"
#include "Core/Scripting/ActionScriptRunner.h"
#include "Core/Scripting/CLRHost.h"
#include "Core/Scripting/DotNet/Classes.h"
#include "Core/Scripting/Functions.h"
#include "Core/Scripting/OptionsFunctions.h"
#include "Core/Scripting/ScriptEngines.h"
#include "Core/Scripting/Service.h"
#include "Core/Utils/ErrorReport.h"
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
  RegisterFileSetTypes();
  RegisterPropertySetTypes();
  TMwAntiRecursionStack::RegisterTypes();
  RegisterXMLObjectTypes();
  RegScriptEngines();
  RegisterScriptFunctions();
  SetActionScripts(NewActionScriptRunner());
  DotNet::RegisterClasses();
  RegisterOptionsFunctions();
  CoreScriptingService().RegisterGlobalObject("Dravelin", DravelinContext());
  RegisterCoreActions();
  RegisterCustomActionClasses();
  MwMetricsRegistry().SetRegisterConstant([](const std::string& name, const std::string& value) {
    CoreScriptingService().RegisterConstant(name, value, "A name for SendIntegerMetric and SendStringMetric");
  });
}

void ShutDownCore() { CorePackageLoaderService().UnloadPackages(); }

static std::string Failure(TPackageErrorReason reason, const std::string& name, const std::string& error) {
  if (reason == TPackageErrorReason::erAlreadyLoaded) return "The package " + name + " is already loaded";
  return error.find(name) == error.npos ? name + ": " + error : error;
}

// Failures are told when all packages had their turn: the libraries first, whose classes those of custom actions may name. That of a package that waits is
// told when it is loaded, and that of a file with custom actions when a run misses something.
static void LoadPackages(bool isEditor, bool mayWait) {
  static std::vector<std::string> failures;
  const auto tell = [] {
    if (!failures.empty()) ReportGlobalError(Text::Join(std::exchange(failures, {}), "\n"));
  };
  const TPackageLoadErrorCallback note = [&](auto... failure) { failures.push_back(Failure(failure...)); };
  TCorePackageLoaderService& loader = CorePackageLoaderService();
  loader.SetErrorCallback(note);
  loader.SetMayWait(mayWait);
  loader.LoadPackages(isEditor, false, {}, {});
  const TPackageLoadErrorCallback report = [](auto... failure) { ReportGlobalError(Failure(failure...)); };
  loader.SetErrorCallback(report);
  if (mayWait) {
    tell();
    TSerializationRegistry::LoadPackagesFor = [&loader, tell](std::string_view name) {
      if (!name.empty()) return loader.LoadFor(name);
      loader.LoadWaiting();
      tell();
      return true;
    };
  }
  CustomActionServices().SetPackageErrorCallback(note);
  CustomActionServices().LoadPackages(isEditor, false);
  CustomActionServices().SetPackageErrorCallback(report);
  if (!mayWait) tell();
}

void StartCore(TStartFor use) {
  static bool started = false;
  if (std::exchange(started, true)) return;
  InitCore();
  RegisterOptionsCrypto();
  RegisterGeneralOptions();
  RegisterLogOptions();
  RegisterCLROptions();
  RegisterMetrics();
  RegisterMetricsActions();
  LoadPackages(use == TStartFor::Editor, use == TStartFor::Run);
  OptionsService().OptionsList();  // damaged settings are told now, not in the middle of a run
}

}  // namespace Brantex
