#pragma once
#include <string>

namespace Brantex::TOSInfo {
std::string GetComputerName();
std::string GetUserName();  // the user of this process
}  // namespace Brantex::TOSInfo
