#pragma once
#include "Core/Help/Help.h"

namespace Brantex {

THelp HelpOnScripts();  // what scripts find: objects with their members, functions, constants

}  // namespace Brantex
