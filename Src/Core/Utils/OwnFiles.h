#pragma once
#include <mutex>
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
  // By names, and by "/" and the name in small letters: some disks make no difference.
  std::unordered_map<std::string, std::pair<std::string, std::string>> FFiles;
};

// Where one action has put files in all passes of a loop, also side by side. What it has moved there, it must not replace by another file. Names are kept as numbers, since
// there may be many.
class TPlacedFiles {
 public:
  void Add(const std::string& target, const std::string& source);
  bool HoldsOther(const std::string& target, const std::string& source) const;  // from another source, and it is still there

 private:
  std::hash<std::string> FHash;
  mutable std::mutex FLock;
  std::unordered_map<size_t, size_t> FFiles, FInAnyCase;  // some disks make no difference between capitals and small letters
};

}  // namespace Brantex
