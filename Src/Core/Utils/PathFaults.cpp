#include "Core/Utils/PathFaults.h"

#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex::PathFaults {

std::string HintOfLetters(const std::string& path) {
  if (path.empty() || FileOps::Exists(path)) return {};
  const std::string missing = path.substr(0, path.find_last_not_of('/') + 1), folder = FileOps::FolderOf(missing),
                    name = Text::LowerAll(FileOps::NameOf(missing));
  if (!folder.empty() && !FileOps::IsFolder(folder)) return HintOfLetters(folder);
  try {
    for (const FileOps::TEntry& entry : FileOps::Find(folder + "*", FileOps::Everything)) {
      if (Text::LowerAll(entry.Name) == name) return "There is no " + missing + ", but " + entry.Path + ": letters count in names";
    }
  } catch (const EOSError&) {  // nobody can look there
  }
  return {};
}

bool IsLostInRoot(std::string_view written, std::string_view folder) {
  return !folder.empty() && !TPathUtils::Native(written).starts_with('/') && TPathUtils::ExpandRelativePath(folder) == "/";
}

}  // namespace Brantex::PathFaults
