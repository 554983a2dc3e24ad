#pragma once
#include "Core/Help/Help.h"

namespace Brantex {

THelp HelpOnPackages();  // how a team defines actions of its own by scripts

}  // namespace Brantex
