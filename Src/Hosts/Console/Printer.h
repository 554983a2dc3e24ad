#pragma once
#include <deque>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Process/LastOutput.h"

namespace Brantex {

std::string InOneLine(const std::string& message);

// The line that says best why a program failed: the first one with the word "error", "fatal" or FAIL, else the last one.
std::string MostTelling(const std::vector<std::string>& lines);

// Shows a run on the screen while it goes: each action as it starts, indented by its depth, with its messages below it. A quiet run shows only the
// errors of actions that failed, and the last lines of programs.
// An action whose title does not stand above its message is named again. Branches that run side by side take turns: each of their lines names the branch.
class TPrinter : public IMessageTarget {
 public:
  TPrinter(bool quiet, bool colours) : FQuiet(quiet), FColours(colours) {}
  ~TPrinter() override { HandleRest(); }
  void HandleMessage(const IMessage& message) override;
  void HandleRest() override;
  // When all messages are delivered: the action that failed the run with all that it lies in, and its last error. Empty when no action did.
  struct TFailure {
    std::string Path, Reason;
  };
  const TFailure& GetFailure() const { return FFailure; }
  std::vector<std::string> AlreadySaid;  // warnings that stand on the screen since the start

 private:
  struct TPlace {
    int Depth = 0;
    std::string Parent, Title;                                  // a list has no title
    std::string Branch, BranchID;                               // the branch of a parallel group in which it runs
    bool IsList = false, IsParallel = false, IsBranch = false;  // a branch is what a parallel group runs beside others
    std::unordered_map<std::string, int> Branches;              // of a parallel group: how many have each name
    std::string LastError;
    TFailure Inner;                  // what failed last in a list or a branch below it
    std::optional<TFailure> Caught;  // of a Catch: what failed before it
    bool IsInclude = false;
    bool IsStop = false;                                  // it ends the run and has no reason of its own
    std::deque<std::pair<std::string, TStatusTag>> Held;  // errors of a quiet run, until it is known whether the action fails
    bool IsProgram = false;                               // what it logs now comes from a program
    TLastOutput Said;                                     // by the program
  };

  void StartAction(const TCoreActionStartMessage& m);
  void EndAction(const TCoreActionEndMessage& m);
  void EndList(const TCoreActionListEndMessage& m);
  void KeepFailure(const std::string& instanceID, const TPlace& place);
  void ShowMessage(const TCoreActionStatusMessage& m);
  void ShowProgress(const TCoreActionProgressMessage& m);
  void Line(int depth, const std::string& text, TStatusTag tag, const std::string& branch = {}, bool isTitle = false);
  void SetIsProgram(const std::string& instanceID, bool value);
  const TPlace* Find(const std::string& instanceID) const;
  int DepthOf(const std::string& instanceID) const;
  std::string PathOf(const std::string& instanceID) const;
  void NameAction(const std::string& instanceID);
  void SetShown(const std::string& instanceID);

  const bool FQuiet, FColours;
  bool FProgressShown = false;
  std::string FOut;                                     // what is still to be written
  std::unordered_map<std::string, TPlace> FPlaces;      // by the instance ID of an action or a list
  std::unordered_map<std::string, TFailure> FFailures;  // the same for actions that failed
  TFailure FFailure, FLastFailure;
  std::unordered_map<std::string, std::vector<std::string>> FShown;  // of each branch: the action of its last line and all that it lies in
};

}  // namespace Brantex
