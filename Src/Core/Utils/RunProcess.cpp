/*
 * Starts a program and turns its outcome into one number. The parameters are split into separate
 * arguments behind the program's name, and `WaitForEnd` then watches the child and the stop event
 * together. Output travels through a temporary file, which is read once the child has ended by
 * itself.
 */
#include "Core/Utils/RunProcess.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/TextParts.h"
#include "Platform/Environment.h"
#include "Platform/Process.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// False when the event came first; the program is ended then.
bool WaitForEnd(TChild& child, TEvent* stopEvent) {
  while (true) {
    // Without an event the handle is -1, which `poll` ignores.
    pollfd events[2] = {{child.Handle(), POLLIN, 0}, {stopEvent ? stopEvent->Handle() : -1, POLLIN, 0}};
    poll(events, 2, -1);
    // The child is looked at first, so a program that ended as the event came still counts as
    // ended.
    if (events[0].revents) return true;
    if (!events[1].revents || !stopEvent->Wait(0)) continue;
    child.Kill();
    return false;
  }
}

}  // namespace

int RunProcess(std::string_view program, std::string_view parameters, bool wait, std::string_view startFolder, TStrings* output,
               TEvent* stopEvent) {
  TStartInfo info{.Arguments = SplitArguments(parameters), .Environment = Environment::All(), .Folder = TPathUtils::Native(startFolder)};
  info.Arguments.insert(info.Arguments.begin(), TPathUtils::Native(StripQuotes(program)));
  info.EndsWithEngine = wait;
  std::string file;
  // Set up before the `try`, so the file goes on every way out, also when the start fails.
  TFinally cleaning([&] {
    if (!file.empty()) unlink(file.c_str());
  });
  try {
    TFileHandle captured;
    if (output && wait) {
      file = TFileInfo::GetTemporaryFileName("mwo");
      captured = TFileHandle(open(file.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC));
      // Both streams share one file and so keep their order.
      info.Output = info.Error = captured.Get();
    }
    TChild child(info);
    if (!wait) return 0;
    bool ended = WaitForEnd(child, stopEvent);
    if (output && ended) output->SetText(TFileReader::LoadFromFile(file));
    if (output && !ended) output->Add("Process Terminated!");
    return ended ? *child.ExitCode() : kProcessStopped;
  } catch (const EOSError& error) {
    if (output) output->Add("Failed to execute program. Error : " + error.Message());
    return error.Code;
  }
}

}  // namespace Brantex
