#pragma once
#include "Core/Help/Help.h"

namespace Brantex {

THelp HelpOnClasses();  // how a .NET class does the work of an action, and all that it may implement and call

}  // namespace Brantex
