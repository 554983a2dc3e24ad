#pragma once
#include "Core/Utils/FileOps.h"
#include "Core/Utils/Masks.h"

namespace Brantex {

// What robocopy's lists name: files or folders of a name, wherever they lie, or those at the end of a way, which counts below the source and the
// target alike. No letter has a case, and the last part may be a mask.
class TNamePattern {
 public:
  TNamePattern(const std::string& text, const std::string& source, const std::string& target);  // the folders end in a separator
  // All that a list names: a line may hold several names, parted by commas, unless there is an entry of that very name.
  static std::vector<TNamePattern> List(const std::vector<std::string>& lines, const std::string& source, const std::string& target);

  bool Matches(const FileOps::TEntry& entry, std::string_view below) const;  // `below`: its way below the source or the target
  const std::string& Text() const { return FText; }
  bool IsElsewhere() const;  // on a drive or a server, where nobody can find it here
  bool HasMet() const;       // an entry, or there is one where it leads
  bool IsPlace() const { return FIsPlace; }

 private:
  std::string FText, FSource, FTarget;
  std::string FAbove;  // the folder of the way, in small letters and with a separator at the end
  std::string FName;
  TWildcard FMask;
  bool FIsPlace, FIsAll;  // a way; all below it
  std::string FOther;     // a path that lies in neither folder, though a link there may lead to it
  mutable bool FHasMet = false;
};

}  // namespace Brantex
