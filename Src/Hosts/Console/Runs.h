#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Core/Logging/Archive.h"

namespace Brantex {

// One log of a project. It is open only while it answers: a run that began meanwhile would have to write into another one.
class TLogFile {
 public:
  explicit TLogFile(std::string name) : FName(std::move(name)) {}
  const std::string& Name() const { return FName; }
  bool IsHeld() const { return FIsHeld; }  // by a run, when it was asked last

  template <class F>
  auto Ask(F question) {
    const std::shared_ptr<TMwLogArchive> log = Open();
    return question(*log);
  }
  void DeleteRun(const std::string& buildID);  // raises EDatabaseError, also when a run holds the log, and has deleted nothing then

 private:
  std::shared_ptr<TMwLogArchive> Open();

  const std::string FName;
  std::shared_ptr<TMwLogArchive> FCopy;  // of what a run holds
  bool FIsHeld = false;
};

struct TProjectRun {
  std::shared_ptr<TLogFile> Log;
  TMwBuildHistoryItem Item;
  std::string Title;  // that the run was given, and whether it was one of a part; none when it is only the file's name
  bool IsAtWork = false;
  int Number = 0;  // 1 is the last one
  bool HasLines() const { return !Item.Deleted && Item.LogID; }
  bool HasEnd() const { return Item.EndTime.Value && !Item.GetWasTerminated(); }
  const char* Result() const;
};

// Those in the log of a project and in the logs beside it, of runs at the same time; the last one first. Raises EExit when there is no log.
std::vector<TProjectRun> RunsOf(const std::string& project, bool isOneNeeded);

}  // namespace Brantex
