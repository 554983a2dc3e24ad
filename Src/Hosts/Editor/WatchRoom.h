#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// Texts with expressions, and what they give where a run is halted. The last row takes a new one.
class TWatchRoom : public TRoom {
 public:
  explicit TWatchRoom(TWorkspace& space);
  void ShowVariables() override;

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void Show();
  void AddRow(const QString& text);
  void Take(int row, const QString& text);  // an empty one goes

  TValueTable* FTable = new TValueTable({"Watch", "Value"});
};

}  // namespace Brantex
