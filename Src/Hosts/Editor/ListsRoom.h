#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The project's action lists: new ones, their settings, and deleting them.
class TListsRoom : public TRoom {
 public:
  explicit TListsRoom(TWorkspace& space);

 private:
  void AddList();
  void ShowListMenu(const QPoint& place);
  void MoveList(int by);
  void EditList(const PTarget& list);
};

}  // namespace Brantex
