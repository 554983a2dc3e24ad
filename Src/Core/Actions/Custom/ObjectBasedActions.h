#pragma once
#include "Core/Actions/Custom/BaseUserAction.h"

namespace Brantex {

// A custom action whose work a class of a loaded action library does, which the package names as scripts name objects. Each call has a new
// object.
class TMwComBasedAction : public TMwBaseUserAction {
 public:
  CORVANE_CLASS(TMwComBasedAction)

 protected:
  std::shared_ptr<TObject> GetWorkObject() override;
  std::shared_ptr<TObject> GetDesignTimeObject() override { return nullptr; }
  std::string GetValidationFailure() const override { return "Error executing action"; }
};

// A custom action whose work a class of an assembly does. One object serves all calls of the action. Without a runtime for assemblies the
// action keeps its values and fails when it runs.
class TMwDotNetCustomAction : public TMwBaseUserAction {
 public:
  CORVANE_CLASS(TMwDotNetCustomAction)

 protected:
  std::shared_ptr<TObject> GetWorkObject() override;
  void ActionDefChanged() override { FObject = nullptr; }

 private:
  TVariant InvokeAssemblyMethod(const std::string& name, const TVariant& argument);
  std::shared_ptr<TObject> FObject;
};

}  // namespace Brantex
