#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

void EditProject(TWorkspace& space, const TFoundText& place = {});  // the settings of the project itself, at a place in them

// To a place in an action's settings and scripts, or in those of the project.
void GoTo(TWorkspace& space, const TFoundText& place);

}  // namespace Brantex
