#pragma once
#include "Core/Interfaces.h"
#include "Core/Project/Target.h"
#include "Forms/Page.h"

// Dialogs about parts of a project that are no actions. Each changes its object when it is told to store.
namespace Brantex {

// Of the project or of an action group.
class TVariableForm : public TForm {
 public:
  // `kept`: the value that the last run has left for the next one.
  TVariableForm(const PVariableNameSpace& names, const PVariable& variable, const std::optional<std::string>& kept = {});
  TProblem Validate() override;
  void Store();
  bool TakesExpressions(const TControl& control) override { return control.Name == "edtValue"; }

 protected:
  void Rules(const TControl* changed) override;

 private:
  PVariableNameSpace FNames;
  PVariable FVariable;
  bool FHasKept = false;
};

// An action list's name, its parameters, and which lists run before it.
class TListForm : public TForm {
 public:
  TListForm(const PTarget& list, const std::vector<PTarget>& all);
  TProblem Validate() override;
  void Press(TControl& button) override;
  std::vector<std::string> Store();  // the places, in words, that may still use the old name of a parameter
  bool TakesExpressions(const TControl& control) override { return control.Kind == TControl::Grid; }

 protected:
  void Rules(const TControl* changed) override;

 private:
  struct TNeeded {  // a list that runs before it, as one row of the grid has it
    std::shared_ptr<TTargetDependency> Stored;
    std::string List;
    TRows Values;  // for its parameters
  };
  PTarget ListCalled(const std::string& name) const;
  TNeeded& NeededIn(std::vector<std::string>& row);
  void AddNeeded();
  void EditValues(size_t row);
  void MarkRepeated();
  TProblem ProblemOfParameters();
  TProblem ProblemOfNeeded();
  std::vector<std::string> StoreParameters();
  void StoreOrder(const TRows& rows);
  void StoreNeeded();

  PTarget FList;
  std::vector<PTarget> FOthers;
  std::vector<TNeeded> FNeeded;
  std::vector<std::string> FEntered;  // the lists in the rows, as last seen
};

// The project itself: what it is called and what it is for, how its secrets are stored, and the functions that all its event scripts share.
class TProjectForm : public TForm {
 public:
  explicit TProjectForm(const PProject& project, const std::string& language = {});  // whose functions are shown first
  TProblem Validate() override;
  void Store();
  bool TakesExpressions(const TControl& control) override { return !control.Language.empty(); }

 protected:
  void Rules(const TControl* changed) override;

 private:
  PProject FProject;
  std::map<std::string, std::string> FScripts, FStoredScripts;  // by language
};

std::string EditPasswordOf(const PProject& project);  // empty also when nobody can read it

// Asks for the password of a project before its first change.
class TPasswordForm : public TForm {
 public:
  explicit TPasswordForm(std::string password);
  TProblem Validate() override;

 private:
  std::string FPassword;
};

}  // namespace Brantex
