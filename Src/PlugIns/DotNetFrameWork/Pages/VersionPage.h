#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// Base of the pages that also say which version of the framework or SDK their action uses.
class TDotNetToolBaseFrame : public TPropertyPage {
 public:
  void ReadActionData(TMwAction& action) override;
  void WriteActionData(TMwAction& action) override;

 protected:
  using TPropertyPage::TPropertyPage;
  void AddVersion(bool hasArchitecture = true);  // each page does, behind what people look for first
  void Rules(const TControl* changed) override;

 private:
  void ShowDefault(class TMwDotNetAction& action);
  bool FHasArchitecture = true;
};

}  // namespace Brantex
