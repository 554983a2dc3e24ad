#pragma once
#include <string>

namespace Brantex::Machine {

std::string Name();
std::string IPAddress();  // the first IPv4 address that other machines can reach; "Unable to detect." without one
std::string UserName();   // of the user that the engine runs as

}  // namespace Brantex::Machine
