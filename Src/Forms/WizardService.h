#pragma once
#include <string>
#include <vector>

#include "Core/Actions/Base.h"

namespace Brantex {

// What the dialogs of a package may ask of the editor about the project that it has open. Without an editor each answers as here.
class IWizardService {
 public:
  virtual ~IWizardService() = default;
  virtual const TClass& GetActionClass(const std::string& actionName) { return TObject::Class(); }
  virtual bool InsertActionsInCurrentList(const std::vector<PAction>& actions) { return false; }
  virtual void DefineProjectVariable(const std::string& name, const std::string& groupName, const std::string& defaultValue) {}
  virtual std::vector<PAction> GetActionsOfType(const TClass& actionClass) { return {}; }
  virtual void MarkSelectedProjectAsModified() {}
};

IWizardService& WizardService();
void SetWizardService(IWizardService* service);  // by the editor; null takes it away

}  // namespace Brantex
