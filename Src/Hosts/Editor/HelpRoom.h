#pragma once
#include "Hosts/Editor/HelpPane.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// Help beside the work.
class THelpRoom : public TRoom {
 public:
  explicit THelpRoom(TWorkspace& space);
  void ShowProject() override { ShowChosen(); }
  void ShowChosen() override { FPane->ShowAction(FSpace.Tree->Current()); }

 private:
  THelpPane* FPane;
};

}  // namespace Brantex
