#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Whether a name that the action gets for its object stands so in the project's file, where several may have one name. Whoever types or pastes it in
// an editor gets another one.
bool IsObjectNameGiven(const TMwAction& action);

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
  // "Copy_of_" goes before a name that is taken, unless the project's file has it so; an empty one changes nothing.
  void SetObjectName(const std::string& value);
  const PProjectObject& GetObject() const { return FObject; }

 protected:
  void DefineObject();  // when it runs: the steps that follow mean its object

 private:
  void UnRegister();

  const char* FCategory;
  std::string FName;
  PProjectObject FObject;
};

}  // namespace Brantex
