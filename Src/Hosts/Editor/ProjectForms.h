#pragma once
#include "Core/Actions/Target.h"
#include "Core/Interfaces.h"
#include "Forms/Page.h"

// Dialogs about parts of a project that are no actions. Each changes its object when it is told to store.
namespace Brantex {

class TVariableForm : public TForm {
 public:
  TVariableForm(const PVariableNameSpace& names, const PVariable& variable);
  TProblem Validate() override;
  void Store();

 protected:
  void Rules(const TControl* changed) override;

 private:
  PVariableNameSpace FNames;
  PVariable FVariable;
};

// An action list's name, its parameters, and which lists run before it.
class TListForm : public TForm {
 public:
  TListForm(const PTarget& list, const std::vector<PTarget>& all);
  TProblem Validate() override;
  std::vector<std::string> Store();  // the places, in words, that may still use the old name of a parameter

 private:
  std::vector<std::string> StoreParameters();
  std::shared_ptr<TTargetDependency> DependencyOn(const PTarget& other) const;  // null when it needs no such list
  void StoreDependencies();
  PTarget FList;
  std::vector<PTarget> FOthers;
};

}  // namespace Brantex
