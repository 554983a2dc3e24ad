#pragma once
#include "Hosts/Editor/EarlierRuns.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The way to the window of earlier runs.
class TLogsRoom : public TRoom {
 public:
  explicit TLogsRoom(TWorkspace& space);
  void BeginProject() override;

 private:
  void Show();
  void MakeWindow(const QString& project);
  QPointer<TEarlierRuns> FRuns;
};

}  // namespace Brantex
