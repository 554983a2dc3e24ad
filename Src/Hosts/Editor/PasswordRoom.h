#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The password that some projects ask for before they are changed.
class TPasswordRoom : public TRoom {
 public:
  using TRoom::TRoom;
  void ShowProject() override { Ask(); }
  void ShowChange() override { Ask(); }

 private:
  void Ask();
  bool FIsAsking = false;
};

}  // namespace Brantex
