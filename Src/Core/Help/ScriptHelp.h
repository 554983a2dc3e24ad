#pragma once
#include "Core/Help/Help.h"

namespace Brantex {

THelp HelpOnScripts();
THelp HelpOnScriptObjects();  // all that scripts find: objects with their members, functions, constants

}  // namespace Brantex
