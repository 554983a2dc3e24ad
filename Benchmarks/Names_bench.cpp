/*
 * Times the offer of names while someone types, in a project with 10,000 variables and 5,000
 * actions. The project is built once and shared; each benchmark gets a fresh question about it and
 * fills in the text and the cursor. Two ask within a plain text, after a percent sign alone and
 * after the beginning of a name, and one asks at the end of a long script.
 */
#include <benchmark/benchmark.h>

#include "Core/Application.h"
#include "Core/Completion/Names.h"
#include "Core/Init.h"
#include "Core/Project/TestProject.h"

// Which names fit in a large project, asked at each key: 10 ms at most.
namespace Brantex {
namespace {

using namespace Test;

TNameQuestion QuestionInLargeProject() {
  SetIsConsoleProcess(true);
  InitCore();
  TSerializationRegistry::RegisterClass(TTestAction::Class());
  // Static, because building the project takes long and because the question's project has to stay
  // alive after this function returns.
  static const PApplicationInstance instance = [] {
    auto made = NewApplicationInstance(false);
    made->NewProject();
    const PProject project = made->GetProject();
    for (int i = 0; i < 10'000; ++i) {
      project->GetVariables()->AddVariable("VARIABLE" + std::to_string(i), {}, TVariableType::btString, {},
                                           "%PROJECTDIR%/folder " + std::to_string(i), false, false, false, {}, "what it is for");
    }
    // One variable with a password among the many, so that the names offered come from more than
    // one type.
    project->GetVariables()->AddVariable("SECRET", {}, TVariableType::btPassword, {}, "something to be masked", false, false, false);
    const PAction root = project->GetActionLists()->GetStartActionList()->GetRootAction();
    for (int i = 0; i < 5'000; ++i) New<TTestAction>()->SetParent(root);
    return made;
  }();
  TNameQuestion question;
  question.Project = instance->GetProject();
  // An action far down the list of 5,000, so that anything that walks its siblings has a long way
  // to go.
  question.Action = question.Project->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(4'000);
  question.IsAskedFor = true;
  return question;
}

void OfferVariables(benchmark::State& state, const char* text) {
  TNameQuestion question = QuestionInLargeProject();
  question.Text = text;
  // At the end of the text, where it stands just after the last key.
  question.Cursor = question.Text.size();
  size_t names = 0;
  for (auto _ : state) names = OfferNames(question).Names.size();
  state.counters["names"] = double(names);
}
BENCHMARK_CAPTURE(OfferVariables, All, "cp %")->Unit(benchmark::kMillisecond);
// As a beginning this fits 111 of the numbered names: VARIABLE12 itself, 120 to 129 and 1200 to
// 1299.
BENCHMARK_CAPTURE(OfferVariables, Begun, "cp %VARIABLE12")->Unit(benchmark::kMillisecond);

void OfferInScript(benchmark::State& state) {
  TNameQuestion question = QuestionInLargeProject();
  question.Language = "JavaScript";
  question.Script = "AfterAction";
  // A thousand lines, each declaring a variable of its own, give the script a text of realistic
  // length to look through.
  for (int i = 0; i < 1'000; ++i)
    question.Text += "var line" + std::to_string(i) + " = GetValueFromIniFile('a.ini', 'section', 'name', '');\n";
  question.Cursor = question.Text.size();
  for (auto _ : state) benchmark::DoNotOptimize(OfferNames(question));
}
BENCHMARK(OfferInScript)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
