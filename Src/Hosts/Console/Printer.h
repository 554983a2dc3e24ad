#pragma once
#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Process/LastOutput.h"

namespace Brantex {

// Shows a run on the screen while it goes: each action as it starts, indented by its depth, with its messages below it. A quiet run shows only the
// errors of actions that failed, and the last lines of programs.
// An action whose title does not stand above its message is named again. Branches that run side by side take turns: each of their lines names the branch.
class TPrinter : public IMessageTarget {
 public:
  TPrinter(bool quiet, bool colours) : FQuiet(quiet), FColours(colours) {}
  ~TPrinter() override { WriteOut(); }
  void HandleMessage(const IMessage& message) override;
  void HandleRest() override;
  std::vector<std::string> AlreadySaid;  // warnings that stand on the screen since the start

 private:
  struct TPlace {
    int Depth = 0;
    std::string Parent, Title;     // a list has no title
    std::string Branch, BranchID;  // the branch of a parallel group in which it runs
    bool IsBranch = false;
    std::unordered_map<std::string, int> Branches;        // of a parallel group: how many have each name
    bool HasFailedInside = false;                         // in a list that it has called
    std::deque<std::pair<std::string, TStatusTag>> Held;  // errors of a quiet run, until it is known whether the action fails
    bool IsProgram = false;                               // what it logs now comes from a program
    TLastOutput Said;                                     // by the program
  };

  void StartAction(const TCoreActionStartMessage& m);
  void EndAction(const TCoreActionEndMessage& m);
  void EndList(const TCoreActionListEndMessage& m);
  void ShowMessage(const TCoreActionStatusMessage& m);
  void ShowProgress(int percent, const std::string& text);
  void ShowStatus();
  void HideProgress();
  void WriteOut();
  void Line(int depth, const std::string& text, TStatusTag tag, const std::string& branch = {}, bool isTitle = false);
  void SetIsProgram(const std::string& instanceID, bool value);
  const TPlace* Find(const std::string& instanceID) const;
  int DepthOf(const std::string& instanceID) const;
  std::string PathOf(const std::string& instanceID) const;
  void NameAction(const std::string& instanceID);
  void SetShown(const std::string& instanceID);

  const bool FQuiet, FColours;
  bool FProgressShown = false;
  std::string FStatus;                                               // what the run says of itself
  int FSteps = 0, FTotal = 0;                                        // that have ended, of how many; 0: the run hasn't said
  std::string FOut;                                                  // what is still to be written
  std::unordered_map<std::string, TPlace> FPlaces;                   // by the instance ID of an action or a list
  std::unordered_map<std::string, std::vector<std::string>> FShown;  // of each branch: the action of its last line and all that it lies in
};

}  // namespace Brantex
