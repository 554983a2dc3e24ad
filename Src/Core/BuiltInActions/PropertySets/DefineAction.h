#pragma once
#include "Core/Actions/ObjectDefineAction.h"
#include "Core/ProjectObjects/PropertySets/Classes.h"

namespace Brantex {

// Brings a property set into the project, in each pass of a loop with the values of the project's file.
class TMwPropertySetDefineAction : public TObjectDefineAction {
 public:
  CORVANE_CLASS(TMwPropertySetDefineAction)
  TMwPropertySetDefineAction() : TObjectDefineAction(TMwPropertySetObject::kCategory) {}
  bool Execute() override;
  void Loaded() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + GetObjectName() + " ]"; }

  std::shared_ptr<TMwPropertySetObject> GetPropertySet() const { return std::dynamic_pointer_cast<TMwPropertySetObject>(GetObject()); }
  std::shared_ptr<TStrings> ExcludedProperties = New<TStrings>();  // names that the set is to treat as absent

 private:
  void ExcludeProperties();
};

}  // namespace Brantex
