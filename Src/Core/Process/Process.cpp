#include "Core/Process/Process.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "Core/Process/CommandLine.h"
#include "Core/Process/Environment.h"
#include "Core/Process/Pipe.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Strings.h"
#include "Platform/Strings.h"

namespace Brantex {
namespace {

using TClock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int kPatience = 100;  // for output of others after the program has ended
constexpr int kMostLines = 8;   // of one delivery
constexpr milliseconds kDeliverAfter(60);
constexpr int kNice[] = {0, -5, 5, 19};

// "domain\user" as the system wants it.
std::string AccountName(const std::string& name) {
  size_t at = name.find('\\');
  return at == name.npos ? name : name.substr(at + 1) + "@" + name.substr(0, at);
}

}  // namespace

TMwProcess::TMwProcess() = default;
TMwProcess::~TMwProcess() = default;

void TMwProcess::SetCommandLine(const TCommandLine& builder) {
  Params = builder.GetAsString();
  Arguments = builder.GetArguments();
}

int TMwProcess::Execute() { return Run(nullptr); }

int TMwProcess::Execute(TStrings& output) {
  CallBack = nullptr;
  return Run(&output);
}

int TMwProcess::Run(TStrings* output) {
  FLastReturn = 0;
  FTimedOut = false;
  FCallBackFailure = nullptr;
  TStartInfo info = Describe();
  TStream streams[] = {{&IStdIOCallback::OnStdOutData}, {&IStdIOCallback::OnStdErrData}};
  std::unique_ptr<TMwPipeReader> readers[2];
  std::unique_ptr<TMwPipeWriter> writer;
  std::unique_ptr<TChild> child;
  {
    TFileHandle ends[3];  // those of the program; closed here as soon as it has them
    if (!Text::IsBlank(InputFile)) {
      ends[0] = TFileHandle(open(TPathUtils::Native(Text::Trim(InputFile)).c_str(), O_RDONLY | O_CLOEXEC));
      if (!ends[0].IsOpen()) throw EProcessError("IProcess - InputFile not found!");
    } else if (RedirectStdIn && WaitForCompletion) {
      TMwPipe pipe;
      ends[0] = std::move(pipe.Read);
      writer = std::make_unique<TMwPipeWriter>(std::move(pipe.Write), Encoding);
    }
    info.Input = ends[0].Get();
    if (WaitForCompletion && (CallBack || output)) {
      bool redirect[] = {RedirectStdOut, RedirectStdErr};
      for (int i = 0; i < 2; ++i) {
        if (!redirect[i]) continue;
        TMwPipe pipe;
        ends[i + 1] = std::move(pipe.Write);
        auto add = [this, output, stream = &streams[i]](const std::string& line) { AddLine(*stream, output, line); };
        readers[i] = std::make_unique<TMwPipeReader>(std::move(pipe.Read), add, Encoding);
      }
      info.Output = RedirectStdOut ? ends[1].Get() : STDOUT_FILENO;
      info.Error = RedirectStdErr ? ends[2].Get() : STDERR_FILENO;
    }
    std::lock_guard lock(FChildLock);  // a callback may speak to the program as soon as it runs
    child = Start(info);
    FChild = WaitForCompletion ? child.get() : nullptr;
    FWriter = writer.get();
    FTerminated = false;
  }
  if (!WaitForCompletion) return FLastReturn = kStillActive;
  int result = Wait(*child);
  {
    std::lock_guard lock(FChildLock);
    FChild = nullptr;
    FWriter = nullptr;
  }
  for (auto& reader : readers) {
    if (reader) reader->ShutDown(child->ExitCode() ? kPatience : 0);
  }
  for (int i = 0; i < 2; ++i) {
    readers[i] = nullptr;
    std::lock_guard lock(FOutputLock);
    Deliver(streams[i]);
  }
  FLastReturn = result;
  if (FCallBackFailure) std::rethrow_exception(FCallBackFailure);
  return result;
}

TStartInfo TMwProcess::Describe() {
  if (Text::IsBlank(Executable)) throw EProcessError("IProcess - Executable property not set");
  if (StartDir.empty()) StartDir = std::filesystem::current_path();
  TStartInfo info;
  info.Arguments = Arguments.empty() ? SplitArguments(Params) : Arguments;
  info.Arguments.emplace(info.Arguments.begin(), TPathUtils::Native(StripQuotes(Text::Trim(Executable))));
  info.Folder = TPathUtils::Native(StartDir);
  info.Nice = kNice[ThreadPriority];
  TEnvBlock environment;
  if (ImpersonateUser && !ImpersonateUserNetCredsOnly) {
    try {
      info.User = LogOn(AccountName(ImpersonateUserName), ImpersonateUserPassword);
    } catch (const EOSError& error) {
      RaiseNotStarted(error);
    }
    const TUser& user = *info.User;
    environment.ApplyValues({"HOME=" + user.Home, "USER=" + user.Name, "LOGNAME=" + user.Name, "SHELL=" + user.Shell});
  }
  environment.ApplyValues(EnvironmentVariables);
  info.Environment = environment.GetEnvironmentBlock();
  return info;
}

std::unique_ptr<TChild> TMwProcess::Start(const TStartInfo& info) {
  std::unique_ptr<TChild> child;
  try {
    child = std::make_unique<TChild>(info);
  } catch (const EOSError& error) {
    RaiseNotStarted(error);
  }
  FProcessID = child->Id();
  if (ProcessorAffinity) SetProcessors(*child);
  FErrorDialogMonitor = UseDialogMonitor ? CreateDialogMonitor(child->Id(), NewDialogFinder()) : nullptr;
  return child;
}

// Names the program alone: its arguments may hold secrets.
void TMwProcess::RaiseNotStarted(const EOSError& error) {
  FLastReturn = error.Code;
  std::string who = ImpersonateUser ? " " + Executable + " as user " + ImpersonateUserName : "";
  throw EProcessError("Failed to execute program" + who + ". Error : " + error.Message());
}

void TMwProcess::SetProcessors(TChild& child) const {
  if (ProcessorAffinity & ~ProcessorMask()) {
    throw EProcessError("Process affinity mask " + std::to_string(ProcessorAffinity) + " is not valid on this system.");
  }
  try {
    child.SetProcessors(ProcessorAffinity);
  } catch (const EOSError& error) {
    throw EProcessError("Failed to set process affinity mask : " + error.Message());
  }
}

int TMwProcess::Wait(TChild& child) {
  auto end = TClock::now() + milliseconds(Timeout);
  while (true) {
    auto left = std::chrono::ceil<milliseconds>(end - TClock::now()).count();
    pollfd events[2] = {{child.Handle(), POLLIN, 0}, {TerminateEvent ? TerminateEvent->Handle() : -1, POLLIN, 0}};
    poll(events, 2, Timeout ? int(std::clamp<int64_t>(left, 0, 1'000'000)) : -1);
    if (events[0].revents) break;
    FTimedOut = Timeout && TClock::now() >= end;
    if (FTimedOut && !TerminateOnTimeout) break;
    if (FTimedOut || (events[1].revents && TerminateEvent->Wait(0))) {
      Terminate();
      pollfd ended{child.Handle(), POLLIN, 0};
      poll(&ended, 1, 5000);  // one that hangs in the system ends later
      break;
    }
  }
  if (FErrorDialogMonitor && FErrorDialogMonitor->GetDialogState() == dsDialogKilled) return kKilledForDialog;
  std::lock_guard lock(FChildLock);
  std::optional<int> code = child.ExitCode();
  return FTerminated ? kTerminated : code.value_or(kStillActive);
}

void TMwProcess::AddLine(TStream& stream, TStrings* output, const std::string& line) {
  std::lock_guard lock(FOutputLock);
  if (output) {
    output->Add(line);
    return;
  }
  if (stream.Lines++) stream.Text += "\r\n";
  stream.Text += line;
  if (stream.Lines >= kMostLines || TClock::now() - stream.Delivered >= kDeliverAfter) Deliver(stream);
}

void TMwProcess::Deliver(TStream& stream) {
  if (!std::exchange(stream.Lines, 0)) return;
  std::string text = std::exchange(stream.Text, {});
  try {
    (CallBack->*stream.Deliver)(*this, text);
  } catch (...) {
    if (!FCallBackFailure) FCallBackFailure = std::current_exception();
  }
  stream.Delivered = TClock::now();
}

bool TMwProcess::WriteString(std::string_view text) {
  std::lock_guard lock(FChildLock);
  if (FWriter) FWriter->Write(text);
  return FWriter != nullptr;
}

bool TMwProcess::WriteLn(std::string_view text) { return WriteString(std::string(text) + "\r\n"); }

void TMwProcess::Terminate() {
  std::lock_guard lock(FChildLock);
  if (!FChild || FChild->ExitCode()) return;
  FChild->Kill();
  FTerminated = true;
  FTerminateReturnCode = kTerminated;
}

std::string TMwProcess::GetLastReturnText() const { return SystemMessage(FLastReturn); }

}  // namespace Brantex
