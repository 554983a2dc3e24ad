#pragma once
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

namespace Brantex {

class TMwCDBurnerBaseAction;

// One run of the program xorriso, which writes images and drives recorders: a list of commands, and what it answers.
class TXorriso {
 public:
  explicit TXorriso(TMwCDBurnerBaseAction& action) : FAction(action) {}
  TXorriso& Add(const std::string& command, std::initializer_list<std::string> words = {});  // words may hold anything

  // False when a command failed, or when the action is to end. Problems go into the action's log unless it is quiet.
  bool Run();
  const std::vector<std::string>& GetResults() const { return FResults; }  // the lines that it was asked for
  std::string ResultAfter(const std::string& begin) const;  // the rest of the first one that begins so; empty when there is none

  std::function<void(const std::string& message)> OnProgress;  // on another thread
  bool IsQuiet = false, LogsWarnings = true;

 private:
  void Read(const std::string& line);

  TMwCDBurnerBaseAction& FAction;
  std::string FCommands;
  std::vector<std::string> FResults;
  bool FHasFailed = false;
};

}  // namespace Brantex
