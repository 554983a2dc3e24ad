#include "Core/Utils/ComputerList.h"

#include "Core/Utils/SystemInfo.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

namespace Brantex {

void TMwListComputers::Refresh() {
  FNames.clear();
  Add(TOSInfo::GetComputerName());
  try {
    for (const std::string& line : Text::SplitLines(ReadFile("/etc/hosts"))) {
      std::istringstream words(line.substr(0, line.find('#')));
      std::string address, name;
      // The names of the loopback and multicast addresses are no computers.
      if (!(words >> address) || address.starts_with("127.") || address == "::1" || Text::StartsWith(address, "ff0") ||
          Text::StartsWith(address, "fe00"))
        continue;
      while (words >> name) Add(name);
    }
  } catch (const EFOpenError&) {
    // A machine without the file knows only itself.
  }
}

void TMwListComputers::Add(const std::string& name) {
  const bool isKnown = std::any_of(FNames.begin(), FNames.end(), [&](const std::string& other) { return Text::Same(other, name); });
  if (!name.empty() && !isKnown) FNames.push_back(name);
}

}  // namespace Brantex
