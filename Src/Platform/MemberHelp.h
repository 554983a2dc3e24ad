#pragma once
#include "Platform/ClassTable.h"

namespace Brantex {

// What people read of a method or an indexed property. The class table has it behind the name: "Add(key, item): Adds an entry". In brackets stands what a call
// may leave out: "Delete([force]): ...". No run needs it, so it lies apart from the table.
struct TMemberHelp {
  std::string Parameters, Text;
};
const TMemberHelp& HelpOf(const TMethod& method);
const TMemberHelp& HelpOf(const TIndexedProperty& property);

}  // namespace Brantex
