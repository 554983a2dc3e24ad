/*
 * Times the log archive at its two main jobs: taking in the messages of a build, and exporting a
 * finished build as XML or as a page. Both rest on the same made-up build, which opens with the
 * start of the build and of its action list, goes on with a long row of actions and closes with
 * the end of the build. For writing, that build is what the loop repeats; for the export it is
 * written once beforehand and then read again and again.
 */
#include <benchmark/benchmark.h>

#include "Core/Logging/Archive.h"
#include "Core/Messaging/Messages.h"
#include "Platform/Guid.h"
#include "TestSupport.h"

// The log should take well over 150,000 messages a second and export 100,000 actions as XML within 3 seconds.
namespace Brantex {
namespace {

// Each action writes a start, two status lines and an end. Whoever adds a message to the loop in
// WriteBuild has to raise the four, since the reported rate is computed from it.
constexpr int cActions = 100000, cMessagesOfAction = 4;

// Wraps a bare record the way the archive takes it; the record is moved, so its strings aren't
// copied once more.
template <class T>
void Write(TMwLogArchive& archive, T record) {
  archive.Write(TMessageWrapper<T>(std::move(record)));
}

// A loop around fifty actions, each with two lines of output.
void WriteBuild(TMwLogArchive& archive) {
  const std::string list = NewGUIDString();
  Write(archive, TCoreBuildStartMessage{.ProjectFile = "benchmark.cvp5"});
  Write(archive, TCoreActionListStartMessage{.TargetCurrentID = list, .ActionListInstance = 1, .ActionListName = "Default"});
  std::vector<std::string> ids(50);
  for (std::string& id : ids) id = NewGUIDString();
  for (int i = 0; i < cActions; ++i) {
    const std::string& id = ids[size_t(i) % ids.size()];
    // Actions return with the same ID and a higher instance, as in a loop: i = 123 is ids[23] in
    // instance 3. In all, each of the fifty gets 2,000 instances.
    const int instance = i / int(ids.size()) + 1;
    Write(archive, TCoreActionStartMessage{.ActionID = id,
                                           .ActionInstance = instance,
                                           .ActionClassName = "TSetVariableAction",
                                           .ActionName = "Set Variable",
                                           .ActionLogTitle = "Set Variable R to the next value",
                                           .OriginalActionID = id,
                                           .TargetCurrentID = list,
                                           .TargetInstance = 1});
    Write(archive, TCoreActionStatusMessage{.ActionID = id, .ActionInstance = instance, .MessageText = "Variable R set to: 4711"});
    Write(archive,
          TCoreActionStatusMessage{.ActionID = id, .ActionInstance = instance, .Status = TStatusTag::Success, .MessageText = "Success"});
    Write(archive, TCoreActionEndMessage{.ActionID = id,
                                         .ActionInstance = instance,
                                         .ActionResult = true,
                                         .ActionStatus = TMwActionStatus::bsCompleted,
                                         .TargetCurrentID = list,
                                         .ActionListInstance = 1});
  }
  Write(archive, TCoreBuildEndMessage{.BuildResult = true});
}

void WriteLog(benchmark::State& state) {
  // Declared ahead of the archive, so the folder outlives this hold on it.
  TTempDir dir;
  auto archive = std::make_shared<TMwLogArchive>();
  archive->Open(dir / "write.log5", false);
  // The passes share one archive, which therefore grows by a build each time.
  for (auto _ : state) WriteBuild(*archive);
  // 400,000 messages for a pass; the three that open and close the build are left out of the
  // count.
  state.SetItemsProcessed(state.iterations() * cActions * cMessagesOfAction);
}
BENCHMARK(WriteLog)->UseRealTime()->Unit(benchmark::kMillisecond);

void ExportAs(TExportFormat format, benchmark::State& state) {
  TTempDir dir;
  auto archive = std::make_shared<TMwLogArchive>();
  archive->Open(dir / "export.log5", false);
  WriteBuild(*archive);
  using O = TMwLogExportOption;
  // The ID is given by the archive and not by the messages, so it can be asked for once the build
  // has been written.
  std::string build = archive->GetLatestBuildHistoryItem()->BuildID, file = dir / "exported";
  for (auto _ : state) {
    archive->ExportBuildLog(format, build, "", "benchmark.cvp5", file,
                            {O::eoIncludeActionOutput, O::eoIncludeActionType, O::eoIncludeActionStartTime, O::eoIncludeXMLRoot});
  }
}

// BENCHMARK takes a function with nothing but the state, hence one for each format.
void ExportXml(benchmark::State& state) { ExportAs(TExportFormat::efXML, state); }
void ExportPage(benchmark::State& state) { ExportAs(TExportFormat::efHTML, state); }
BENCHMARK(ExportXml)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ExportPage)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
