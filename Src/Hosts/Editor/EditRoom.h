#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// What one does with the actions that are there: moving, copying, deleting them, and taking steps back.
class TEditRoom : public TRoom {
 public:
  explicit TEditRoom(TWorkspace& space);

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void GoBack(std::string (TDocument::*way)(const std::string&));
  void MoveTo(PAction (TMwAction::*way)() const, int behind);
  void Copy(const std::vector<PAction>& actions);
  void Delete();
  void Paste();
  std::pair<PAction, int> PlaceToPaste(const PAction& first) const;

  std::string FBehindCut;            // the action that has taken the place of those that were cut out, until another one is chosen
  std::vector<std::string> FPasted;  // the actions that were pasted last
};

}  // namespace Brantex
