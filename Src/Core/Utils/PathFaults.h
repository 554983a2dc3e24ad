#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Place.h"

// What whoever wrote a path may not have meant.
namespace Brantex::PathFaults {

// For a path that isn't there: what to say when only its letters differ from those of an entry; else empty.
std::string HintOfLetters(const std::string& path);
// For a path on a disk or share that isn't mounted, and so leads to the folder below: says it; else empty.
std::string HintOfMount(const std::string& path, const std::vector<std::string>& places = MountPlaces());

}  // namespace Brantex::PathFaults
