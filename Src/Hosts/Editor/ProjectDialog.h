#pragma once
#include "Hosts/Editor/Workspace.h"

namespace Brantex {

// The settings of the project itself. A text that was found in them is marked: in the functions of a language, or else in the others.
void EditProject(TWorkspace& space, const QString& found = {}, const std::string& language = {});

}  // namespace Brantex
