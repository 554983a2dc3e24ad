#pragma once
#include "Hosts/Editor/TypeList.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// New actions, from the list of their types.
class TTypesRoom : public TRoom {
 public:
  explicit TTypesRoom(TWorkspace& space);
  void ShowTypes() override { FTypes->Fill(); }

 private:
  void AddNew(const TMwActionTypeData& type, bool inside);
  bool Encloses(const std::vector<PAction>& actions, const std::vector<PAction>& chosen) const;
  void InsertNew(const std::vector<PAction>& actions, const PAction& parent, int index, const std::vector<PAction>& enclosed = {});

  TTypeList* FTypes = new TTypeList;
};

}  // namespace Brantex
