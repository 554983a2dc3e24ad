#pragma once
#include <string>
#include <unordered_map>

#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"

namespace Brantex {

// Shows a run on the screen while it goes: each action as it starts, indented by its depth, with its messages below it.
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

  const bool FQuiet, FColours;
  bool FProgressShown = false, FErrorShown = false;
  std::unordered_map<std::string, int> FDepths;  // by the instance ID of an action or a list
};

}  // namespace Brantex
