#include "Hosts/Editor/ProjectDialog.h"

#include "Forms/ProjectForms.h"

namespace Brantex {

void EditProject(TWorkspace& space, const std::string& language) {
  space.StoreField();
  TProjectForm form(space.Document->Project(), language);
  if (TPageView::ShowDialog(&space.Window, form)) space.Change([&] { form.Store(); });
}

}  // namespace Brantex
