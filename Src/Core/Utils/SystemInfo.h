#pragma once
#include <string>

namespace Brantex::TOSInfo {
std::string GetComputerName();
std::string GetUserName();   // the user of this process
std::string GetIPAddress();  // the first IPv4 address that other machines can reach; "Unable to detect." without one
bool IsElevated();           // whether this process may do what only an administrator may
}  // namespace Brantex::TOSInfo
