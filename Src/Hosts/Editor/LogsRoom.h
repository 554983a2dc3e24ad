#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The logs of earlier runs.
class TLogsRoom : public TRoom {
 public:
  explicit TLogsRoom(TWorkspace& space);

 private:
  void ListRuns(QMenu& menu);  // the last ones, each of which opens its log
  void AskForLog(const QStringList& options, const std::function<void(const QString& answer)>& take);
  void OpenLog(const QString& run, const QString& time);
};

}  // namespace Brantex
