#pragma once
#include "Forms/WizardService.h"
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// What the dialogs of packages ask of the open project, and change in it.
class TWizardRoom : public TRoom, IWizardService {
 public:
  explicit TWizardRoom(TWorkspace& space) : TRoom(space) { SetWizardService(this); }
  ~TWizardRoom() override { SetWizardService(nullptr); }

 private:
  const TClass& GetActionClass(const std::string& actionName) override;
  bool InsertActionsInCurrentList(const std::vector<PAction>& actions) override;
  void DefineProjectVariable(const std::string& name, const std::string& groupName, const std::string& defaultValue) override;
  std::vector<PAction> GetActionsOfType(const TClass& actionClass) override;
  void MarkSelectedProjectAsModified() override {
    if (FSpace.Document) FSpace.Changed(FSpace.ChosenID()), FSpace.Tree->Update();
  }
};

}  // namespace Brantex
