#include "Core/Scripting/ActionScriptRunner.h"

#include "Core/Project/GlobalScript.h"
#include "Core/Scripting/Provider.h"

namespace Brantex {
namespace {

// An engine that goes back to the provider.
class TBorrowedEngine {
 public:
  TBorrowedEngine(TMwAction& action, const std::string& language, const std::stop_token& stop) {
    try {
      FEngine = TCoreScripting::Provider().GetEngine(language);
    } catch (const std::exception& e) {
      throw EScriptEngineNotAvailable(std::string("Error loading Script Engine : ") + e.what());
    }
    FEngine->SetStopToken(stop);
    FEngine->SetAction(action.Self<TMwAction>());
  }
  ~TBorrowedEngine() { TCoreScripting::Provider().ReleaseEngine(FEngine, true); }
  TBorrowedEngine(const TBorrowedEngine&) = delete;
  TMwScriptEngine* operator->() const { return FEngine.get(); }

 private:
  PScriptEngine FEngine;
};

class TActionScriptRunner : public IActionScripts {
 public:
  bool Evaluate(TMwAction& action, TBuildScript& script, const std::stop_token& stop) override {
    return TBorrowedEngine(action, script.GetScriptLanguage(), stop)->EvaluateScript(script.GetName(), script.GetScript());
  }

  bool Execute(TMwAction& action, TBuildScript& script, const std::stop_token& stop, TVariant& result, std::string& error) override {
    const std::string& language = script.GetScriptLanguage();
    std::vector<TCommonScript> common;
    if (PProject project = action.GetProject())
      common.push_back({"Project Global Script", project->GetProjectGlobalScript(language)->GetScript()});
    return TBorrowedEngine(action, language, stop)->ExecuteScript(script, common, result, error);
  }

  bool IsRunning(const TMwAction& action) override {
    auto engines = TCoreScripting::Provider().GetEnginesForAction(action);
    return std::any_of(engines.begin(), engines.end(), [](const PScriptEngine& engine) { return engine->IsRunning(); });
  }

  void Interrupt(const TMwAction& action) override {
    for (const PScriptEngine& engine : TCoreScripting::Provider().GetEnginesForAction(action)) engine->InterruptScript();
  }
};

}  // namespace

std::shared_ptr<IActionScripts> NewActionScriptRunner() { return std::make_shared<TActionScriptRunner>(); }

}  // namespace Brantex
