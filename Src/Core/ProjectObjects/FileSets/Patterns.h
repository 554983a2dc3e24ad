#pragma once
#include "Core/Interfaces.h"
#include "Core/ProjectObjects/FileSets/ItemList.h"

namespace Brantex {

// An item such as "src\*.pas" or "\docs\" in its parts, with "/" for every separator.
struct TFileSetPatternParts {
  TFileSetPatternParts(std::string_view item, std::string_view defaultMask);
  std::string Base;  // "/docs": the one folder below the base directory
  std::string Sub;   // "/src/": any folder whose path has it; one of both is empty
  std::string Mask;  // of the names
};

// What a file set takes or leaves out. Without `Recurse` only the folder itself counts, not those below it.
class TMwFileSetPattern : public TSerializableObject {
 public:
  CORVANE_CLASS(TMwFileSetPattern)
  std::string Item, Comment;
  bool Recurse = false;
  TIncludedAttributes IncludedAttributes = TIncludedAttributes::FilesAndDirectories;

  bool GetDirectoriesOnly() const { return IncludedAttributes == TIncludedAttributes::DirectoriesOnly; }
  void SetDirectoriesOnly(bool value) {
    IncludedAttributes = value ? TIncludedAttributes::DirectoriesOnly : TIncludedAttributes::FilesOnly;
  }

  // Expands the item for an action, which says why when that fails; without one it is taken as it is.
  bool Prepare(IMwActionInternal* action, bool isInclude);
  const std::string& GetExpandedItem() const { return FExpandedItem ? *FExpandedItem : Item; }

 private:
  std::optional<std::string> FExpandedItem;
};

class TMwFileSetPatternList : public TFileSetItemList<TMwFileSetPattern> {
 public:
  CORVANE_CLASS(TMwFileSetPatternList)
  std::string Name;  // tells the two lists of a set apart
  std::shared_ptr<TMwFileSetPattern> AddPattern();
};

}  // namespace Brantex
