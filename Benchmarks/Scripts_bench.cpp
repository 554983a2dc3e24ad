/*
 * Times one script of an action in each of three languages, either as a condition or as an event.
 * The project gets a global script with a function in the same language, and the action's own
 * script is prepared once. The loop then repeats its execution or evaluation with the same
 * parameters.
 */
#include <benchmark/benchmark.h>

#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/Base.h"
#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Project/GlobalScript.h"

// A loop with a condition and event scripts spends its time in its actions: a script should cost less than 50 microseconds.
namespace Brantex {
namespace {

void Script(benchmark::State& state, const char* language, const char* global) {
  InitCore();
  PApplicationInstance instance = NewApplicationInstance(false);
  instance->NewProject();
  instance->GetProject()->GetProjectGlobalScript(language)->SetScript(global);
  auto action = New<TMwAction>();
  action->SetRootObject(instance->GetProject()->AsSerializable());
  // The argument chooses the case: 0 is a condition, 1 an event before the action.
  auto script = action->GetScriptByName(state.range(0) ? "BeforeAction" : "Condition");
  script->SetScriptLanguage(language);
  script->SetScript("Twice(4)");
  // A condition needs a true or false to give, so a comparison takes the place of the call to the
  // global function.
  if (state.range(0) == 0) script->SetScript("4 > 3");
  script->GetParams().SetValue("Action", TVariant(action->shared_from_this()));
  if (state.range(0)) script->GetParams().SetValue("SkipAction", false);
  for (auto _ : state) {
    TVariant result;
    std::string error;
    bool good =
        state.range(0) ? ActionScripts()->Execute(*action, *script, {}, result, error) : ActionScripts()->Evaluate(*action, *script, {});
    // Stops the measurement, since a script that fails early would seem cheap.
    if (!good) state.SkipWithError(error.c_str());
  }
  // The script belongs to the action and holds it as a parameter. Taking it out breaks that
  // circle, so the action can be freed.
  script->GetParams().SetValue("Action", {});
}
BENCHMARK_CAPTURE(Script, JavaScript, "JavaScript", "function Twice(n) { return n * 2; }")
    ->ArgName("event")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Script, VBScript, "VBScript", "Function Twice(n)\nTwice = n * 2\nEnd Function")
    ->ArgName("event")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Script, Python, "Python", "def Twice(n):\n  return n * 2")
    ->ArgName("event")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Brantex
