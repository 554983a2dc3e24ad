#pragma once
#include "Core/Actions/Target.h"

namespace Brantex {

// A step that works on the file set which another action list has defined for itself. A name means the set that its own list has defined, else the latest of
// that name: when a list hands its set on, and the next one calls a third that has one of this name, the steps behind the call get the wrong files.
struct TForeignFileSet {
  PAction User;
  std::string Property, Name, Owner;  // the last: the list whose set it is
};
std::vector<TForeignFileSet> FindForeignFileSets(const TTargetCollection& lists);

}  // namespace Brantex
