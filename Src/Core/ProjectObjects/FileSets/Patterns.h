#pragma once
#include "Core/Interfaces.h"
#include "Core/ProjectObjects/FileSets/ItemList.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {

// A text of a file set that names files.
struct TFileSetPath {
  std::string Text;         // with "/" for every "\" that is no letter of a name
  bool IsName = false;      // "*" and "?" are letters, too
  std::string Lost = {};    // %NAME%, when that is empty and stands for the last name
  bool HasEmptied = false;  // a variable in it is empty
  enum { Folder, Included, Excluded } Use = Folder;
  std::string Source = {};  // as it is written
  // Whether it stays as it is for a loop: a script hasn't changed it, nor does a variable get its value later.
  bool IsStillOf(const std::string& source) const { return Source == source && !HasEmptied; }
};

// What the layer of actions knows better; without it every "\" parts folders.
struct TFileSetHost {
  static bool ExpandPlainly(IMwActionInternal& action, const std::string& what, const std::string& value, TFileSetPath& path);
  static inline bool (*Expand)(IMwActionInternal&, const std::string& what, const std::string& value, TFileSetPath&) = &ExpandPlainly;
  static inline void (*WarnOnce)(IMwActionInternal&, const std::string& text) = [](IMwActionInternal& action, const std::string& text) {
    action.LogWarning(text);
  };
};

// An item such as "src/*.pas" or "/docs/" in its parts.
struct TFileSetPatternParts {
  TFileSetPatternParts(const std::string& path, std::string_view defaultMask);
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
  bool Prepare(IMwActionInternal* action, bool isInclude, bool asDefined = false);
  TFileSetPath GetPath() const;  // as it was prepared last

 private:
  void WarnOfFolderMask(IMwActionInternal& action, bool isInclude) const;
  std::optional<TFileSetPath> FPath;
};

class TMwFileSetPatternList : public TFileSetItemList<TMwFileSetPattern> {
 public:
  CORVANE_CLASS(TMwFileSetPatternList)
  std::string Name;  // tells the two lists of a set apart
  std::shared_ptr<TMwFileSetPattern> AddPattern();
};

}  // namespace Brantex
