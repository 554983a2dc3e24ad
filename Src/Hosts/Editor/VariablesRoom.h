#pragma once
#include "Hosts/Editor/VariableTable.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The project's variables, and while a run is halted the values that it has there.
class TVariablesRoom : public TRoom {
 public:
  explicit TVariablesRoom(TWorkspace& space);
  void ShowProject() override { Show(); }
  void ShowVariables() override;
  void ReadAnew() override;
  void ShowChange() override { FMarkLater.start(); }

 private:
  void Show();
  void MarkUnused();
  void EditVariable(const std::string& name);
  void ChangeVariable(const std::string& oldName, const std::string& name, const std::function<void()>& change);

  TVariableTable* FVariables = new TVariableTable;
  TDocument::TKeptValues FKept;  // as they are shown
  QTimer FMarkLater;
};

}  // namespace Brantex
