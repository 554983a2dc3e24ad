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
  std::string GetValidationFailure() const override { return GetExecutionFailure(); }
};

// A custom action whose work a class of an assembly does. One object serves all calls of the action. Without a runtime for assemblies the
// action keeps its values and fails when it runs.
class TMwDotNetCustomAction : public TMwBaseUserAction {
 public:
  CORVANE_CLASS(TMwDotNetCustomAction)
  ~TMwDotNetCustomAction() override;
  bool HasPlainProperty(const std::string& name) const override { return FDefinition && HasProperty(name); }
  std::vector<std::string> GetDoubts() const override;

 protected:
  std::string GetImplementationName() const override { return "A class"; }
  std::string GetExecutionFailure() const override { return "Error executing Action"; }
  std::string GetValidationFailure() const override { return GetExecutionFailure(); }
  bool ValidatesInRuns() const override { return true; }
  std::shared_ptr<TObject> GetWorkObject() override;
  std::shared_ptr<TObject> GetDesignTimeObject() override;
  void ActionDefChanged() override { LetGo(); }

 private:
  void LetGo();
  TVariant InvokeAssemblyMethod(const std::string& name, const TVariant& argument);
  std::shared_ptr<TObject> FObject;
};

// Why an action of this definition, whose package lies in the folder, has no class for its work; empty when it has one.
std::string FaultInClass(const TMwUserActionDef& definition, const std::string& folder);

}  // namespace Brantex
