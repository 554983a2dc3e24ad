#include "Core/Actions/System/SaveProjectAction.h"

#include "Core/Project/Proxy.h"
#include "Core/Project/Writer.h"

namespace Brantex {

bool TMwSaveProjectAction::Execute() {
  PProject project = GetProject();
  while (auto proxy = std::dynamic_pointer_cast<TProjectProxy>(project)) project = proxy->RootProject();
  std::string target = project->GetFileName();
  if (SaveAs) {
    if (!TryExpandExpression("Project Save Path", TargetPath, target, true)) return false;
    const std::string extension = std::filesystem::path(target).extension();
    if (extension != ".cvp5" && extension != ".cvz5") {
      LogError("Error : The project file extension must be either .cvp5 or .cvz5");
      return false;
    }
  }
  try {
    target = SaveProjectFile(project, target);  // a project of an older generation goes beside its old file
    if (!SaveAs) project->SaveProjectInfo();
    LogSuccess("Saved project file to " + target);
    return true;
  } catch (const std::exception& e) {
    LogError("An error occured saving the project file to " + target + ":");
    LogError(e.what());
    return false;
  }
}

// clang-format off
const TClass& TMwSaveProjectAction::Class() {
  static const TClass& info = Describe<TMwSaveProjectAction, TMwAction>("TMwSaveProjectAction")
      .StoredAs("action.saveproject")
      .Title("Save Corvane Project").HelpPage(5200, "SaveProject.html")
      .Summary("Saves the running project, or a copy of it.")
      .Published<&TMwSaveProjectAction::SaveAs>("SaveAs").Help("Whether to save a copy under another name")
      .Published<&TMwSaveProjectAction::TargetPath>("TargetPath").Names<TFileName>()
          .Help("The file of the copy; needs saveas, otherwise the project's own file is written anew").Needs("saveas");
  return info;
}

}  // namespace Brantex
