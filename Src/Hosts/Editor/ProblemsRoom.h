#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// What is wrong with the project, beside its actions and fields, and the way from one problem to the next.
class TProblemsRoom : public TRoom {
 public:
  explicit TProblemsRoom(TWorkspace& space);
  void ShowProject() override;
  void ShowChange() override;
  void ShowChosen() override;
  bool MayRun(const TEditorRunStart& start) override;

 private:
  void Check();
  void NextProblem();
  void ShowProblems();  // all, as a menu
  void GoTo(size_t problem);
  size_t OrderOf(const std::string& actionID) const;

  std::vector<TProjectProblem> FProblems;  // in the order of the actions; what belongs to none comes last
  std::map<std::string, size_t> FOrder;    // of the actions, by their IDs
  std::pair<size_t, std::string> FShown;   // the problem to which one was led last, and its action
  std::string FShownPlace;
  QPushButton* FButton = new QPushButton;
  QTimer FCheckLater;
  std::unique_ptr<TProjectCheck> FCheck;  // that goes on
  bool FIsLarge = false;                  // the last one took longer than nobody feels
};

}  // namespace Brantex
