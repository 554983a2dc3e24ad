#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace Brantex {

// What a script has written behind a "\", as Windows has it. Compared with a path of this machine, which has "/", it is never the same: a script that deletes
// all but "\\keep" would spare nothing. So nothing of such a name may go, unless the script has named that place so itself.
class TWrittenNames {
 public:
  void Read(std::string_view script);                // of a language with escapes in its texts
  void AddValue(const std::string& value);           // of a variable of the project
  void AddPlace(std::string_view path, bool mayGo);  // that the script has given to an object. `mayGo`: not only what lies in it
  std::string Find(const std::string& path) const;   // what it has written for a part of this path; empty if that may go

 private:
  void Learn(std::string_view text);
  std::map<std::string, std::string> FWritten;  // by the name in small letters
  std::set<std::string> FKnown;                 // names that it has written for this machine, too
  std::map<std::string, bool> FPlaces;
  std::set<std::string> FFolders;  // where the project says that it works
  bool FTurnsSigns = false;        // p.replace("/", "\\")
  bool FCutsPaths = false;         // for p in glob.glob(x): p.split("\\")
};

}  // namespace Brantex
