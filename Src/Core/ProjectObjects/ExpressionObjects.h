#pragma once
#include <string_view>

#include "Core/Variables/Descriptor.h"

namespace Brantex {

class IMwProject;

// The object that expressions reach under a name: "CV" is the project, then come its property sets, its file sets and "MwTriggerFiles".
// Empty when there is none. A set is held for the calling thread as long as the answer lives.
TVariant FindExpressionObject(IMwProject& project, std::string_view name);

}  // namespace Brantex
