#include "Core/Utils/SystemInfo.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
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

// Asks the network cards, since looking the own name up may wait for a name server.
std::string GetIPAddress() {
  std::string address = "Unable to detect.";
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return address;
  for (ifaddrs* card = all; card; card = card->ifa_next) {
    if (!card->ifa_addr || card->ifa_addr->sa_family != AF_INET || (card->ifa_flags & IFF_LOOPBACK)) continue;
    char text[INET_ADDRSTRLEN] = {};
    address = inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in*>(card->ifa_addr)->sin_addr, text, sizeof text);
    break;
  }
  freeifaddrs(all);
  return address;
}

bool IsElevated() { return geteuid() == 0; }

}  // namespace Brantex::TOSInfo
