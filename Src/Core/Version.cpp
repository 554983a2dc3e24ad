#include "Core/Version.h"

namespace Brantex {
std::string ProductVersion() { return CORVANE_VERSION ".0"; }
}  // namespace Brantex
