#pragma once
#include <memory>
#include <string>
#include <vector>

namespace Brantex {

class TMwAction;

// Something that is wrong with an action.
struct TActionProblem {
  std::string Property;  // as the class table names it: an editor puts the text beside its field. Or, in words, what else it is about
  std::string Text;
  std::string Options = {};  // the options object that can mend it, or empty
  std::string Program = {};  // which is missing, unless a step installs it before
  std::string ToText() const { return Property.empty() ? Text : Property + ": " + Text; }
};

// What an action says is wrong with it.
class TMwActionValidationError {
 public:
  std::string ActionID, ActionDesc, ActionListID, ActionListName;
  int ImageIndex = -1;
  std::vector<TActionProblem> Errors;
  void AddError(const std::string& property, const std::string& message, const std::string& optionsName = {},
                const std::string& program = {}) {
    Errors.push_back({property, message, optionsName, program});
  }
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
