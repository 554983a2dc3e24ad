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
  void AddFile(const std::string& path) { FFiles.insert(path); }  // that the run has given to the script
  void Ask(std::string_view place) { FAskedFor = place; }         // whether it is there, on a drive of which there is none here

  // Why this mustn't go, or none of those files, when the script lets an action delete them; empty if all may.
  std::string WhyNot(const std::string& path) const;
  std::string WhyNoFile() const;

 private:
  void Learn(std::string_view text);
  std::string Find(const std::string& path) const;  // what the script has written for a part of it
  std::map<std::string, std::string> FWritten;      // by the name in small letters
  std::set<std::string> FKnown;                     // names that it has written for this machine, too
  std::map<std::string, bool> FPlaces;
  std::set<std::string> FFolders;  // where the project says that it works
  std::set<std::string> FFiles;
  std::string FAskedFor;
  bool FTurnsSigns = false;  // p.replace("/", "\\")
  bool FCutsPaths = false;   // for p in glob.glob(x): p.split("\\")
};

}  // namespace Brantex
