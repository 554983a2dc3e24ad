#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The settings of the project itself. Of the functions that scripts share it shows those of the language first.
void EditProject(TWorkspace& space, const std::string& language = {});

}  // namespace Brantex
