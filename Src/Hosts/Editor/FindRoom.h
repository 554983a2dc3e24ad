#pragma once
#include "Hosts/Editor/FindBar.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// Looking for a text in the whole project.
class TFindRoom : public TRoom {
 public:
  explicit TFindRoom(TWorkspace& space);
  void ShowProject() override { FBar->CountSoon(); }
  void ShowChange() override { FBar->CountSoon(); }

 private:
  TFindBar* FBar = new TFindBar;
};

}  // namespace Brantex
