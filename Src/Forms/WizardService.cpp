#include "Forms/WizardService.h"

namespace Brantex {
namespace {

IWizardService* service = nullptr;

}  // namespace

IWizardService& WizardService() {
  static IWizardService none;
  return service ? *service : none;
}

void SetWizardService(IWizardService* value) { service = value; }

}  // namespace Brantex
