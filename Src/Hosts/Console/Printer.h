#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"

namespace Brantex {

// Shows a run on the screen while it goes: each action as it starts, indented by its depth, with its messages below it.
// An action whose title does not stand above its message is named again: branches that run side by side take turns, and a quiet run shows no titles.
class TPrinter : public IMessageTarget {
 public:
  TPrinter(bool quiet, bool colours) : FQuiet(quiet), FColours(colours) {}
  void HandleMessage(const IMessage& message) override;
  bool HasShownError() const { return FErrorShown; }  // when all messages are delivered

 private:
  void StartAction(const TCoreActionStartMessage& m);
  void ShowMessage(const TCoreActionStatusMessage& m);
  void ShowProgress(const TCoreActionProgressMessage& m);
  void Line(int depth, const std::string& text, TStatusTag tag, bool isTitle = false);
  int DepthOf(const std::string& instanceID) const;
  void NameAction(const std::string& instanceID);
  void SetShown(const std::string& instanceID);

  struct TPlace {
    int Depth = 0;
    std::string Parent, Title;  // a list has no title
  };
  const bool FQuiet, FColours;
  bool FProgressShown = false, FErrorShown = false;
  std::unordered_map<std::string, TPlace> FPlaces;  // by the instance ID of an action or a list
  std::vector<std::string> FShown;                  // the action of the last line and all that it lies in
};

}  // namespace Brantex
