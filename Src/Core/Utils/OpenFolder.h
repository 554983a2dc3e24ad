#pragma once
#include "Core/Utils/FileOps.h"

namespace Brantex::FileOps {

// A folder that stays the same one, whatever somebody puts in its place meanwhile. Who deletes where others may write goes down by open folders,
// else a link that takes the place of a folder would lead to files that nobody meant. Failures raise EOSError.
class TOpenFolder {
 public:
  explicit TOpenFolder(const std::string& path);       // the links in it count
  TOpenFolder(TOpenFolder top, std::string_view way);  // no link behind `top` counts: with one in the way it raises
  TOpenFolder Enter(const std::string& name, bool makeWritable = false) const;  // raises for a link, too
  // Also through a link, if it belongs to this user, to root or to the owner of this folder; others could lead to files of anybody.
  TOpenFolder EnterLinked(const std::string& name) const;
  // Also through a link, if it belongs to this user or to root, or leads to a folder of its own owner: he could delete there himself.
  TOpenFolder EnterFound(const std::string& name) const;
  // Becomes the folder of what a link that was found leads to, and answers the name there. Of other users only links to what is their own count.
  std::string FollowFound(std::string name);
  const std::string& Path() const { return FPath; }  // as it was named, with a separator at the end
  // Of an entry, for all that takes a path: it leads to this folder as long as it is open.
  std::string PathOf(const std::string& name) const { return "/proc/self/fd/" + std::to_string(FHandle.Get()) + "/" + name; }

  std::vector<TEntry> Entries() const;                                   // all that it holds, by name; a link to a folder is only a link
  bool IsFolder(const std::string& name) const;                          // and no link; raises when there is nothing
  void Delete(const std::string& name, bool readOnlyToo = false) const;  // a file or a link; else fails on one that is read-only
  void DeleteFolder(const std::string& name) const;                      // an empty one; fails on one that is read-only

 private:
  struct TLink;
  TOpenFolder(std::string path, TFileHandle handle);
  [[noreturn]] void Fail() const;  // with the system's last error
  std::string FPath;
  TFileHandle FHandle;
};

// Between the moment when a loop finds a file and the one when its path is used to delete it, anybody who may write above it can put a link in the place
// of a folder. So who looks for files says in which folder the project has them looked for; links on the way to it count, as the project names them.
void KeepNamedFolder(const std::string& folder);
// Of what was found there, through EnterFound from that folder on. `named` is a part of the path that the project has written itself.
TOpenFolder OpenFoundFolder(const std::string& folder, const std::string& named = {});

}  // namespace Brantex::FileOps
