#pragma once
#include <string>
#include <vector>

namespace Brantex {

// The computers that an editor offers by name: this one and those that the machine's hosts file knows. Empty until it is refreshed.
class TMwListComputers {
 public:
  int GetCount() const { return int(FNames.size()); }
  const std::string& GetItem(int index) const { return FNames.at(size_t(index)); }
  void Refresh();

 private:
  void Add(const std::string& name);
  std::vector<std::string> FNames;
};

}  // namespace Brantex
