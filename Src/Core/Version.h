#pragma once
#include <string>

namespace Brantex {
std::string ProductVersion();  // four numbers parted by dots
}
