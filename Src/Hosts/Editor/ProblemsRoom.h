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

 private:
  void Check();
  void NextProblem();
  void ShowProblems();  // all, as a menu
  void GoToProblem(std::string id);

  std::map<std::string, std::vector<std::string>> FProblems;  // by the action's ID
  QPushButton* FButton = new QPushButton;
  QTimer FCheckLater;
  std::unique_ptr<TProjectCheck> FCheck;  // that goes on
  bool FIsLarge = false;                  // the last one took longer than nobody feels
};

}  // namespace Brantex
