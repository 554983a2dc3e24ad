#pragma once
#include <string>
#include <vector>

namespace Brantex {

// Copies files and trees as the XCopy action asks with its switches. 0: done, 4: something went wrong.
int Xcopy(const std::vector<std::string>& arguments);  // raises EBadSwitch

}  // namespace Brantex
