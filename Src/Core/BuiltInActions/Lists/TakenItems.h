#pragma once
#include "Core/ProjectObjects/ListObject.h"

namespace Brantex {

class TMwAction;

// The next item, of which the list remembers in which try it was taken.
TVariableValue TakeItem(TMwAction& action, TMwListObject& list);
// For any look at the list: in another try it has again what the failed one had taken last and not done with.
void PutBackForAnotherTry(const TMwAction& action, TMwListObject& list);

}  // namespace Brantex
