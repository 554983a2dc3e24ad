#pragma once
#include <unordered_set>

#include "Core/ProjectObjects/FileSets/Filters.h"
#include "Core/ProjectObjects/FileSets/Patterns.h"
#include "Core/Utils/Masks.h"

namespace Brantex {

// Goes through folders and collects what the patterns and filters of a file set select. The entries of a folder come by name, and before
// those of the folders in it. A link to a folder is an entry like a folder, but is not entered: what lies behind it does not belong to the
// set. Ends early when the action is stopped.
class TFileSetWalk {
 public:
  struct TSettings {
    std::string BaseDirectory;
    bool RecurseHidden = false;  // folders whose names begin with a dot
    const TMwFileSetPatternList& Excluded;
    const TMwFileSetFilterList& Filters;
    IMwActionInternal* Action;  // may be null
  };
  explicit TFileSetWalk(const TSettings& settings);
  void Include(const TMwFileSetPattern& pattern);  // what was found before is not added again
  std::vector<std::string> TakeFiles() { return std::move(FFiles); }
  std::vector<std::string> TakeUnreadable() { return std::move(FUnreadable); }       // folders
  std::unordered_set<std::string> TakeNamesakes() { return std::move(FNamesakes); }  // see IMwFileSet::IsNamesake
  // The first entry below a folder that an exclusion or a filter keeps out of the set, or a hidden folder that it passes over and no pattern names;
  // empty when there is none.
  std::string FindLeftOut(const std::string& folder, const TMwFileSetPatternList& patterns);
  bool IsPassedOver(std::string_view folderName, const TMwFileSetPatternList& patterns) const;
  // The first folder on the way from `top` to an entry that an exclusion takes as an entry. The walk goes into it all the same, unless it bears just
  // that name.
  std::string FindExcludedAbove(std::string_view path, size_t top) const;

 private:
  struct TEntry {
    std::string Name;
    bool IsFolder, IsLink;
  };
  struct TExcluded {
    TFileSetPatternParts Parts;
    std::optional<TMask> Mask;  // of the names, if they aren't one
    bool IsAtTop;               // "/name"
    bool IsOnlyAtTop;           // "./name" or its whole path: nothing of that name elsewhere, unless files are taken away
    bool IsHere(std::string_view relativePath) const;
    bool Takes(std::string_view name) const;
    bool Spares(std::string_view above, std::string_view name) const;  // where files are taken away
    bool TakesFolder(std::string_view above, std::string_view name) const;
    bool HasFolder(std::string_view above, std::string_view name) const;
  };

  std::string WayOf(const TFileSetPath& path) const;
  TExcluded Excluded(const TFileSetPath& path) const;
  void WarnOfForm(const TFileSetPath& path) const;
  void WalkFolder(const std::string& folder);
  static TEntry Entry(int folder, const char* name, unsigned char type);
  bool ReadFolder(const std::string& folder, std::vector<TEntry>& entries);
  void ListFolder(const std::string& folder, const std::vector<TEntry>& entries);
  bool IsListed(std::string_view relativePath) const;
  bool IsFolderExcluded(const std::string& above, const std::string& name) const;
  std::vector<const TExcluded*> ExcludedIn(std::string_view relativePath) const;  // those that leave out names there
  bool PassesFilters(const TFoundFile& file) const;
  bool IsStopped() const { return FSettings.Action && FSettings.Action->IsStopSignalled(); }

  const TSettings FSettings;
  std::string FBase;  // ends in "/", as all folders here
  std::vector<TExcluded> FExcluded;
  std::vector<std::string> FFiles, FUnreadable;
  std::unordered_set<std::string> FNamesakes, FFound;  // the latter: of earlier patterns

  // The pattern that is being followed.
  const TMwFileSetPattern* FPattern = nullptr;
  std::optional<TFileSetPatternParts> FParts;
  std::optional<TWildcard> FMask;  // none when only the very name counts
  bool FIsName = false;            // it has no wildcards
  size_t FStart;                   // where paths relative to its own folder begin, at their first "/"
};

}  // namespace Brantex
