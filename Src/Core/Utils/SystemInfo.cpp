#include "Core/Utils/SystemInfo.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

namespace Brantex::TOSInfo {

std::string GetComputerName() {
  char name[256] = {};
  return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

std::string GetUserName() {
  std::vector<char> buffer(16384);
  passwd entry{}, *found = nullptr;
  return getpwuid_r(geteuid(), &entry, buffer.data(), buffer.size(), &found) == 0 && found ? found->pw_name : std::to_string(geteuid());
}

}  // namespace Brantex::TOSInfo
