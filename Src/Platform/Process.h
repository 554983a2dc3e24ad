#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"
#include "Platform/FileHandle.h"
#include "Platform/User.h"

// The bare start and wait of programs. Actions use Core/Process/MwProcess.h.
namespace Brantex {

struct TStartInfo {
  std::vector<std::string> Arguments;       // the program first; a name without "/" is looked up in the environment's PATH
  std::vector<std::string> Environment;     // "NAME=value", all of it
  std::string Folder;                       // empty: the engine's current folder
  int Input = -1, Output = -1, Error = -1;  // descriptors; -1: nothing to read, nobody to write to
  int Nice = 0;                             // a value that the system refuses is ignored
  uint64_t Processors = 0;                  // that it may use, a bit for each; 0: all
  std::optional<TUser> User;                // another user to run as
  // It ends with a killed engine, as does what it has started, but for daemons. For a program that is waited for.
  bool EndsWithEngine = false;
};

// A started program. It has no terminal, no descriptor but its three, and a process group of its own.
class TChild {
 public:
  explicit TChild(const TStartInfo& info);  // raises EOSError
  explicit TChild(int id);                  // one that this process has started and left to itself: only to end it
  ~TChild();                                // a program that still runs goes on by itself
  TChild(const TChild&) = delete;
  TChild& operator=(const TChild&) = delete;

  int Id() const { return FId; }
  int Handle() const { return FHandle.Get(); }  // readable once the program has ended
  std::optional<int> ExitCode();                // none while it runs; 128 + the signal that ended it
  bool HasEnded() const;
  // Asks the program and what it has started, which may clean up first or not listen. Waits for all of them, unless `enough` becomes readable.
  void AskToEnd(int milliseconds, int enough);
  void Kill();  // ends the program, its group and what it has started, but for daemons

 private:
  struct TBelow {
    int Id, Group;
    TFileHandle Handle;
  };
  void FindBelow();
  int FId;
  bool FIsLeft = false, FIsGuarded = false;
  TFileHandle FHandle;
  std::vector<TBelow> FBelow;  // since it was asked to end
  std::optional<int> FExitCode;
};

// As many open files as the system allows, for this process alone: programs that it starts get the limit that it was given.
void RaiseFileLimit();

std::vector<int> ProgramsOfThread(int threadId);  // which a thread of this process has started itself
bool HasPrograms();                               // the same of the thread that asks
std::vector<int> TreeOf(int program);             // itself first, then what it has started, but for daemons
void KillTree(int program);                       // with all that it has started
void KillAllPrograms();                           // that this process has started, with theirs

// The processors that the engine may use, a bit for each.
uint64_t ProcessorMask();

// Turns the text of a command line into arguments. Blanks separate; double quotes hold a text together, and so do single quotes where an argument or
// a value begins; \" is a quote mark, and in a path with no other backslash "\ " is a blank, as terminals complete names; any other is itself.
class TArgumentSplitter {
 public:
  void AddText(std::string_view text);
  void AddLiteral(std::string_view text);  // goes into the current argument, whatever it holds
  bool IsQuoted() const { return FQuoted; }
  std::vector<std::string> Finish();

 private:
  std::vector<std::string> FArguments;
  std::optional<std::string> FCurrent;
  bool FQuoted = false;
};
std::vector<std::string> SplitArguments(std::string_view text);

}  // namespace Brantex
