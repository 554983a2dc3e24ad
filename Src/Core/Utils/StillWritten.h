#pragma once
#include <functional>
#include <string>

namespace Brantex::FileOps {

// For a file that is to go, since a copy of it is elsewhere: whether somebody writes to it, who would then write into nothing. Of one that is open for
// that, as a disk of this machine tells its owner, it takes up to a second to see. A log in which nothing happens may go.
bool IsStillWritten(const std::string& path, const std::function<bool()>& isEnding = {});

}  // namespace Brantex::FileOps
