#include "Hosts/Editor/ProjectDialog.h"

#include "Forms/ProjectForms.h"
#include "Hosts/Editor/ProjectTexts.h"

namespace Brantex {

void EditProject(TWorkspace& space, const TFoundText& place) {
  space.StoreField();
  TProjectForm form(space.Document->Project(), place.Language);
  const auto mark = [&](TPageView& page) {
    const TControl* field = place.Whole.empty() ? nullptr : page.FieldOf(place).first;
    if (field) page.Mark(*field, place)->setFocus();
  };
  if (space.Edit(form, mark)) space.Change([&] { form.Store(); });
}

void GoTo(TWorkspace& space, const TFoundText& place) {
  if (place.ActionID.empty() && place.Property == kProjectSettings) return EditProject(space, place);
  if (place.ActionID.empty()) return space.OnShowVariable(place.Property);
  if (!space.Document->Find(place.ActionID)) return;
  space.ChooseAnywhere(place.ActionID);
  space.Pages->ShowFound(place);
}

}  // namespace Brantex
