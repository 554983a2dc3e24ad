/*
 * Times the reading and writing of a project's text form in UTF-16, and the memory that an opened
 * project takes. The projects are made in memory first; for opening, one is written to bytes ahead
 * of the loop and read from them in each pass. Sizes go into the report as bytes a second, so
 * projects of different length can be compared.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "Core/Project/TestProject.h"
#include "Core/Serialization/DSL.h"

// A project as large ones are: actions in groups of ten, a condition on some.
namespace Brantex {
namespace {

using namespace Test;

PProject MakeProject(int actions) {
  RegisterProjectTypes();
  PProject project = New<TMwProject>();
  PAction group = project->GetActionLists()->GetStartActionList()->GetRootAction();
  for (int i = 0; i < actions; ++i) {
    auto action = New<TTestAction>();
    // Every tenth action goes under the root and then becomes the group for the nine after it: 0
    // holds 1 to 9, 10 holds 11 to 19. The parent has to be set before group changes, or the
    // action would become its own.
    action->SetParent(i % 10 == 0 ? project->GetActionLists()->GetStartActionList()->GetRootAction() : group);
    if (i % 10 == 0) group = action;
    action->SetDescription("Copy the files of step " + std::to_string(i));
    action->Text = "%BASE%\\bin\\program" + std::to_string(i) + ".exe --mode=fast";
    action->Number = i;
    action->Lines->SetText("first line\r\nsecond line\r\n");
    // Falls on every second group, so 5,000 actions have 250 conditions.
    if (i % 20 == 0) action->GetCondition()->SetScript("Count > 3 && Name != \"x\"");
  }
  return project;
}

void OpenProject(benchmark::State& state) {
  std::string bytes = TDSLWriter::WriteToStream(MakeProject(int(state.range(0))), TEncoding::UTF16);
  double memory = 0;
  for (auto _ : state) {
    size_t before = mallinfo2().uordblks;
    PProject project = TDSLReader::LoadFromStream(bytes);
    // Heap in use with the project still alive, less what was in use before. The last pass is the
    // one reported.
    memory = double(mallinfo2().uordblks - before);
    state.PauseTiming();
    // Freed with the clock stopped, so that taking the project apart isn't counted as opening it.
    project = nullptr;
    state.ResumeTiming();
  }
  state.SetBytesProcessed(int64_t(bytes.size()) * state.iterations());
  state.counters["bytes/action"] = memory / double(state.range(0));
}
BENCHMARK(OpenProject)->Arg(5000)->Arg(50000)->Unit(benchmark::kMillisecond);

void SaveProject(benchmark::State& state) {
  PProject project = MakeProject(int(state.range(0)));
  size_t size = 0;
  for (auto _ : state) size = TDSLWriter::WriteToStream(project, TEncoding::UTF16).size();
  state.SetBytesProcessed(int64_t(size) * state.iterations());
}
BENCHMARK(SaveProject)->Arg(50000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
