#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Process/ErrorDialogMonitor.h"
#include "Platform/ClassTable.h"
#include "Platform/Encoding.h"
#include "Platform/Exception.h"

namespace Brantex {

class TChild;
class TCommandLine;
class TEvent;
class TFileHandle;
class TMwPipeWriter;
class TMwProcess;
class TStrings;
struct TStartInfo;

enum TMwExecuteThreadPriority { tpNormal, tpAboveNormal, tpBelowNormal, tpIdle };
CORVANE_ENUM(TMwExecuteThreadPriority, "tpNormal: Normal", "tpAboveNormal: Above normal", "tpBelowNormal: Below normal",
             "tpIdle: Only when nothing else has work")

struct EProcessError : Exception {
  using Exception::Exception;
};

// Receives a program's output while it runs: up to eight lines at a time, joined by CR LF, with one more behind an empty last line.
// Called on a thread of the process, never by two at once.
class IStdIOCallback {
 public:
  virtual ~IStdIOCallback() = default;
  virtual void OnStdOutData(TMwProcess& process, const std::string& text) = 0;
  virtual void OnStdErrData(TMwProcess& process, const std::string& text) = 0;
};

// Runs one program: set the fields, call Execute. The program starts directly, without a shell; a .NET program through Mono, unless the system knows
// how to start it.
class TMwProcess {
 public:
  // Results that are not the program's own exit code (0 to 255, or 128 + the signal that ended it).
  static constexpr int kStillActive = 259;  // not waited for, or left running after the time limit
  static constexpr int kTerminated = 1001;
  static constexpr int kKilledForDialog = 995;  // by the dialog monitor

  static constexpr int kTimeToCleanUp = 5000;  // in milliseconds: what a program gets that is asked to end

  TMwProcess() = default;
  TMwProcess(const TMwProcess&) = delete;
  TMwProcess& operator=(const TMwProcess&) = delete;

  std::string Executable;                            // a path, or a name that is looked up in PATH; one pair of quotes around it is ignored
  std::string Params;                                // split at blanks outside quotes
  std::vector<std::string> Arguments;                // used in place of Params when not empty
  void SetCommandLine(const TCommandLine& builder);  // sets both

  std::string StartDir;                           // empty: the engine's current folder
  std::vector<std::string> EnvironmentVariables;  // "NAME=value" lines that are laid over the engine's environment
  bool IsWholeEnvironment = false;                // these are all that the program gets
  std::string InputFile;                          // its content becomes the standard input
  bool RedirectStdOut = true;                     // these two hold only with a callback or a captured run
  bool RedirectStdErr = true;
  bool RedirectStdIn = false;            // WriteString feeds the standard input
  TEncoding Encoding = TEncoding::UTF8;  // of all three streams
  IStdIOCallback* CallBack = nullptr;    // without one a waited run shows its output to nobody
  // Gets the lines of what isn't redirected, as the callback gets the others. Without it they go where the engine's own output goes.
  std::function<void(const std::string& text)> OnOtherOutput;
  std::function<void(const std::string& text)> OnProgress;  // gets lines that the program overwrites, some each second
  bool HideWindow = true;                                   // programs have no window of their own here

  bool WaitForCompletion = true;
  unsigned Timeout = 0;  // in milliseconds; 0: no limit
  bool TerminateOnTimeout = true;
  std::shared_ptr<TEvent> TerminateEvent;  // its signal ends the program
  bool LeavesNothing = false;              // what it has started in the background ends with it, such as the server of a compiler

  TMwExecuteThreadPriority ThreadPriority = tpNormal;
  uint64_t ProcessorAffinity = 0;  // a bit for each processor; 0: all
  bool ImpersonateUser = false;
  std::string ImpersonateUserName;  // "user" or "domain\user"
  std::string ImpersonateUserPassword;
  bool ImpersonateUserNetCredsOnly = false;  // the program runs as the engine's own user
  bool UseDialogMonitor = false;

  // Runs the program and returns its result. Raises EProcessError when it can't be started.
  // An exception of the callback is raised again here once the program has ended.
  int Execute();
  int Execute(TStrings& output);  // adds all lines of both output streams to the list

  // From any thread, also from the callback, while the program runs.
  bool WriteString(std::string_view text);  // false when the standard input isn't redirected or nothing runs
  bool WriteLn(std::string_view text);      // followed by CR LF
  // Ends the program and all that it started, when it is waited for. It has `kTimeToCleanUp` first.
  void Terminate();

  int GetLastReturn() const { return FLastReturn; }  // after a failed start: the system's error code
  std::string GetLastReturnText() const;
  int GetTerminateReturnCode() const { return FTerminateReturnCode; }
  bool GetTimedOut() const { return FTimedOut; }
  int GetProcessID() const { return FProcessID; }
  std::shared_ptr<IMwDialogMonitor> GetErrorDialogMonitor() const { return FErrorDialogMonitor; }  // of the last run; none unless asked for

 private:
  struct TStream;
  int Run(TStrings* output);
  TStartInfo Describe();
  TFileHandle OpenInput(std::unique_ptr<TMwPipeWriter>& writer) const;
  int Connect(TStream& stream, TFileHandle& end, int own) const;  // `own`: where it goes when nobody wants it
  std::unique_ptr<TChild> Start(const TStartInfo& info, TMwPipeWriter* writer);
  [[noreturn]] void RaiseNotStarted(const EOSError& error, const std::string& advice = {});
  int Wait(TChild& child, std::span<TStream, 2> streams);
  void Read(TStream& stream);
  void Finish(std::span<TStream, 2> streams, int patience);
  void AddLine(TStream& stream, const std::string& line);
  void ShowProgress(const std::string& line);
  void Deliver(TStream& stream);

  std::mutex FChildLock;     // guards the next three
  TChild* FChild = nullptr;  // while it is waited for
  TMwPipeWriter* FWriter = nullptr;
  bool FTerminated = false;

  std::mutex FOutputLock;  // guards the streams and the captured list; held while the callback runs, so that it is never entered twice
  std::exception_ptr FCallBackFailure;
  std::chrono::steady_clock::time_point FProgressShown;

  std::atomic<int> FLastReturn = 0;
  std::atomic<int> FTerminateReturnCode = 999;
  std::atomic<bool> FTimedOut = false;
  std::atomic<int> FProcessID = 0;
  std::shared_ptr<IMwDialogMonitor> FErrorDialogMonitor;
};

}  // namespace Brantex
