#include "Core/Actions/ActionTypes.h"

#include "Core/Actions/Base.h"
#include "Core/Packages/ActionService.h"

namespace Brantex {

void RegisterActionTypes(std::span<const TActionTypeRow> rows, bool isIDE) {
  for (const TActionTypeRow& row : rows) {
    Assert(row.Class().IsA(TMwAction::Class()), "Only action classes can be registered as action types");
    ActionService().RegisterAction(row.Category, row.Class(), row.Icon);
    if (isIDE && *row.Pages) ActionService().RegisterPropertyPages(row.Class(), Text::Split(row.Pages, ' '));
  }
}

}  // namespace Brantex
