#include "Core/Actions/Validation.h"

#include "Core/Actions/Base.h"

namespace Brantex {

void TMwActionValidateErrorList::SetActionList(const std::string& actionListID, const std::string& actionListName) {
  FActionListID = actionListID;
  FActionListName = actionListName;
}

std::shared_ptr<TMwActionValidationError> TMwActionValidateErrorList::AddActionValidationError(TMwAction& action) {
  auto error = std::make_shared<TMwActionValidationError>();
  error->ActionID = action.GetObjectID();
  error->ActionDesc = action.GetDescription();
  error->ImageIndex = action.GetImageIndex();
  error->ActionListID = FActionListID;
  error->ActionListName = FActionListName;
  return FErrors.emplace_back(error);
}

std::shared_ptr<TMwActionValidationError> TMwActionValidateErrorList::GetValidationErrors(int index) const {
  return index >= 0 && index < GetErrorCount() ? FErrors[size_t(index)] : nullptr;
}

}  // namespace Brantex
