#pragma once
#include <memory>
#include <string>
#include <vector>

namespace Brantex {

class TMwAction;

// What is wrong with one action: a line "caption=message" for each problem.
class TMwActionValidationError {
 public:
  std::string ActionID, ActionDesc, ActionListID, ActionListName;
  int ImageIndex = -1;
  std::vector<std::string> Errors;
  std::vector<std::string> ErrorOptions;  // the options object that can mend the problem beside it, or empty
  void AddError(const std::string& propertyCaption, const std::string& message, const std::string& optionsName = {});
};

// One record for each action whose settings do not hold.
class TMwActionValidateErrorList {
 public:
  int GetErrorCount() const { return int(FErrors.size()); }
  void Clear() { FErrors.clear(); }
  void SetActionList(const std::string& actionListID, const std::string& actionListName);  // for the records added from now on
  std::shared_ptr<TMwActionValidationError> AddActionValidationError(TMwAction& action);
  void Remove(const std::shared_ptr<TMwActionValidationError>& error) { std::erase(FErrors, error); }
  std::shared_ptr<TMwActionValidationError> GetValidationErrors(int index) const;  // null when out of range

 private:
  std::vector<std::shared_ptr<TMwActionValidationError>> FErrors;
  std::string FActionListID, FActionListName;
};

}  // namespace Brantex
