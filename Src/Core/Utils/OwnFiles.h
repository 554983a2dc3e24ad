#pragma once
#include <string>
#include <unordered_map>

namespace Brantex {

// The files that one action has written: it must replace none of them. Those of the last folder are known, where names can meet.
class TOwnFiles {
 public:
  // Says that a file gets a copy there. Answers with the source of the file that has the name already, and else with nothing.
  std::string Take(const std::string& target, const std::string& source);

 private:
  std::string FFolder;
  std::unordered_map<std::string, std::pair<std::string, std::string>> FFiles;  // by names in small letters: some disks make no difference
};

}  // namespace Brantex
