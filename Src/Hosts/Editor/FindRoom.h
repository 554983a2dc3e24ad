#pragma once
#include "Hosts/Editor/FindBar.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// Looking for a text in the whole project.
class TFindRoom : public TRoom {
 public:
  explicit TFindRoom(TWorkspace& space);

 private:
  TFindBar* FBar = new TFindBar;
};

}  // namespace Brantex
