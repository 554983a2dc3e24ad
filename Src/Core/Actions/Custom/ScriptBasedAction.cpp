#include "Core/Actions/Custom/ScriptBasedAction.h"

#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/Custom/EnvironmentBlock.h"
#include "Core/Process/CommandLine.h"

namespace Brantex {
namespace {

using TContext = TCustomActionContext;

// The scripts of a definition in the place of an object that works for the action.
class TScriptImplementation : public TObject,
                              public ICustomAction,
                              public ICustomExecuteAction,
                              public ICustomIteratorAction,
                              public ICustomActionDesignTime,
                              public ICustomActionRenameVariables {
 public:
  TScriptImplementation(TMwAction& action, PMwUserActionDef definition, const TMwUserActionPackageDef& package)
      : FAction(action),
        FDefinition(std::move(definition)),
        FCommon{{"Action CommonScript", FDefinition->GetCommonScriptText()},
                {"Package Common Script", package.GetCommonScript(FDefinition->ScriptLanguage)}} {}

  bool CanTerminate() override { return true; }
  void Terminate(TContext&) override {}  // the runner ends the scripts of an action
  bool Execute(TContext& context) override {
    if (const std::string why = FDefinition->WhyUndecided(); !why.empty()) throw EFailAction(why);
    return Must("OnExecute", context).Result.ToBool();
  }

  // A script that answers nothing has found nothing wrong.
  bool Validate(TContext& context) override {
    try {
      if (Text::IsBlank(Find("OnValidate").Script))  // raises when the language has no engine
        return ActionScripts()->CheckSyntax(*Find("OnValidate").ToBuildScript(FDefinition->ScriptLanguage)), true;
      const TRun run = Run("OnValidate", context);
      return run.HasRun && (run.Result.IsEmptyOrNull() || run.Result.ToBool());
    } catch (const std::exception& e) {
      Supports<IMwActionValidation>(FAction.shared_from_this())
          ->AddValidationErrorMessage("Script", std::string("Script Execution Failed : ") + e.what());
      return false;
    }
  }

  std::string GetExecutablePath(TContext& context) override {
    const TRun run = Run("GetExecutablePath", context);
    return run.HasRun ? run.Result.ToText() : throw EFailAction("GetExecutablePath failed.");
  }
  std::string GetStartDir(TContext& context) override { return Must("GetStartDir", context).Result.ToText(); }
  void ChangeEnvironment(TContext& context, const std::shared_ptr<TCustomEnvironmentBlock>& environment) override {
    if (!Run("GetEnvironmentBlock", context, {{"EnvironmentBlock", environment}}).HasRun)
      throw EFailAction("GetEnvironmentVars script failed.");
  }
  bool GetCommandLine(TContext& context, const std::shared_ptr<TCommandLine>& commandLine) override {
    return Succeeds("GetCommandLine", context, {{"CommandLine", commandLine}});
  }
  bool BeforeExecute(TContext& context, const std::shared_ptr<TCommandLine>& commandLine, TCustomProgramOptions& options) override {
    const std::pair<const char*, bool*> flags[] = {{"RedirectStdOut", &options.RedirectStdOut},
                                                   {"RedirectStdErr", &options.RedirectStdErr},
                                                   {"LiveCapture", &options.LiveCapture},
                                                   {"HideWindow", &options.HideWindow},
                                                   {"WaitForCompletion", &options.WaitForCompletion}};
    TArguments arguments = {{"CommandLine", commandLine}};
    for (const auto& [name, flag] : flags) arguments.emplace_back(name, *flag);
    const TRun run = Run("BeforeExecute", context, arguments);
    if (!run.HasRun || !run.Result.ToBool()) return false;
    for (const auto& [name, flag] : flags) *flag = run.Script->GetParams().GetValue(name).ToBool();
    return true;
  }
  bool OnInterpretResult(TContext& context, int result) override { return Succeeds("OnInterpretResult", context, {{"iRes", result}}); }
  bool OnSuccess(TContext& context, int result) override { return Succeeds("OnSuccess", context, {{"iRes", result}}); }
  bool OnFailure(TContext& context, int result) override { return Succeeds("OnFailure", context, {{"iRes", result}}); }
  void OnStdOut(TContext& context, const std::string& text) override { Run("OnStdOut", context, {{"Data", text}}); }
  void OnStdErr(TContext& context, const std::string& text) override { Run("OnStdErr", context, {{"Data", text}}); }

  bool OnInitialiseIterator(TContext& context, const std::shared_ptr<TStrings>& items) override {
    return Succeeds("OnInitialiseIterator", context, {{"IteratorList", items}});
  }
  TVariant OnGetCurrentValue(TContext& context, const std::shared_ptr<TStrings>& items, int iteration) override {
    if (Text::IsBlank(Find("OnGetCurrentValue").Script)) throw Exception("Action OnGetCurrentValue Script is empty!");
    return Must("OnGetCurrentValue", context, {{"IteratorList", items}, {"CurrentIteration", iteration}}).Result;
  }
  bool IsVariableCompulsory(TContext& context) override { return Must("IsVariableCompulsory", context).Result.ToBool(); }

  void OnLoaded(TContext& context) override { RunEvent("OnLoaded", context); }
  void OnPropertiesChanged(TContext& context) override { RunEvent("OnPropertiesChanged", context); }
  void RenameVariables(TContext& context, const std::shared_ptr<TStrings>& renames) override {
    Run("OnRenameVariables", context, {{"Properties", context.Properties}, {"List", renames}});
  }

 private:
  using TArguments = std::vector<std::pair<std::string, TVariant>>;
  struct TRun {
    bool HasRun = false;
    TVariant Result;
    std::shared_ptr<TBuildScript> Script;  // with the values of its parameters
  };

  const TMwUserScriptDef& Find(const char* name) const {
    const TMwUserScriptDef* script = FDefinition->FindScript(name);
    if (!script) throw Exception(std::string(name) + " Script not found!");
    return *script;
  }

  // Every run has its own script object, so that actions of one type don't meet. A blank script doesn't run. What goes wrong in a script is
  // in the log then; outside a run it is raised.
  TRun Run(const char* name, TContext& context, const TArguments& arguments = {}) {
    const TMwUserScriptDef& definition = Find(name);
    if (Text::IsBlank(definition.Script)) return {};
    TRun run{.Script = definition.ToBuildScript(FDefinition->ScriptLanguage)};
    TScriptParams& params = run.Script->GetParams();
    params.SetValue("Context", static_cast<TMwCustomActionContext&>(context).shared_from_this());
    for (const auto& [parameter, value] : arguments) params.SetValue(parameter, value);
    const auto running = FAction.GetActionContext();
    try {
      run.HasRun =
          ActionScripts()->ExecuteOwn(FAction, *run.Script, FCommon, running ? running->GetStopToken() : std::stop_token(), run.Result);
    } catch (const EScriptEngineNotAvailable& e) {
      if (!running) throw;
      FAction.LogError(e.what());
    }
    return run;
  }
  TRun Must(const char* name, TContext& context, const TArguments& arguments = {}) {
    TRun run = Run(name, context, arguments);
    if (!run.HasRun) throw EFailAction(std::string(name) + " script failed.");
    return run;
  }
  bool Succeeds(const char* name, TContext& context, const TArguments& arguments = {}) {
    const TRun run = Run(name, context, arguments);
    return run.HasRun && run.Result.ToBool();
  }
  void RunEvent(const char* name, TContext& context) {
    try {
      Run(name, context);
    } catch (const std::exception& e) {
      throw Exception(std::string(name) + " script execution failed : " + e.what());
    }
  }

  TMwAction& FAction;  // which owns this
  const PMwUserActionDef FDefinition;
  const std::vector<TCommonScript> FCommon;
};

}  // namespace

std::shared_ptr<TObject> TMwScriptBasedAction::GetWorkObject() {
  if (!FScripts) FScripts = New<TScriptImplementation>(*this, FDefinition, *FPackage);
  return FScripts;
}

const TClass& TMwScriptBasedAction::Class() {
  static const TClass& info = Describe<TMwScriptBasedAction, TMwBaseUserAction>("TMwScriptBasedAction");
  return info;
}

}  // namespace Brantex
