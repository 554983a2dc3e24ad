#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Base of the actions that bring a named object into the project. The object is the action's stored child and bears the name that the
// action has for it; from then on the project's other actions find it by its name.
class TObjectDefineAction : public TMwAction {
 public:
  CORVANE_CLASS(TObjectDefineAction)
  explicit TObjectDefineAction(const char* category) : FCategory(category) {}
  ~TObjectDefineAction() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void BeforeDeletion() override;

  const std::string& GetObjectName() const { return FName; }
  void SetObjectName(const std::string& value);  // "Copy_of_" goes before a name that is taken; an empty one changes nothing
  const PProjectObject& GetObject() const { return FObject; }

 private:
  void UnRegister();

  const char* FCategory;
  std::string FName;
  PProjectObject FObject;
};

}  // namespace Brantex
