#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Core/Variables/ExpandedText.h"

// What whoever wrote a path may not have meant.
namespace Brantex::PathFaults {

// For a path that isn't there: what to say when only its letters differ from those of an entry; else empty.
std::string HintOfLetters(const std::string& path);
// Whether a folder that was written as "%NAME%/" has become the root folder, since the variable is empty.
bool IsLostInRoot(std::string_view written, std::string_view folder);
// Whether an empty variable stands for the last name, or only * follows it: the folder above would be meant.
bool IsLostAbove(const TExpandedText& path);
bool IsLostInRoot(const TExpandedText& folder);  // a variable that holds "/" may be meant so
// Where the system mounts its disks and shares, as /etc/fstab says.
const std::vector<std::string>& MountPlaces();
// For a path on a disk or share that isn't mounted, and so leads to the folder below: says it; else empty.
std::string HintOfMount(const std::string& path, const std::vector<std::string>& places = MountPlaces());

}  // namespace Brantex::PathFaults
