#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The password that some projects ask for before they are changed.
class TPasswordRoom : public TRoom {
 public:
  explicit TPasswordRoom(TWorkspace& space);
  void ShowProject() override { AskSoon(); }
  void ShowChange() override { AskSoon(); }
  bool MayChange() override;

 private:
  void AskSoon();
  void Ask();
  QTimer FLater;
};

}  // namespace Brantex
