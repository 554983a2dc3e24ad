#include "Core/Utils/OwnFiles.h"

#include "Core/Utils/FileOps.h"
#include "Platform/Text.h"

namespace Brantex {

std::string TOwnFiles::Take(const std::string& target, const std::string& source) {
  if (const std::string folder = FileOps::FolderOf(target); folder != FFolder) {
    FFolder = folder;
    FFiles.clear();
  }
  const std::string name = FileOps::NameOf(target);
  const auto [own, isNew] = FFiles.try_emplace(name, target, source);
  if (!isNew) return own->second.second;
  const auto [found, isFirst] = FFiles.try_emplace("/" + Text::LowerAll(name), target, source);  // no name has a "/"
  const auto& [other, otherSource] = found->second;
  return isFirst || (other != target && !FileOps::IsSame(other, target)) ? std::string() : otherSource;
}

void TPlacedFiles::Add(const std::string& target, const std::string& source) {
  std::lock_guard lock(FLock);
  FFiles[FHash(target)] = FInAnyCase[FHash(Text::Lower(target))] = FHash(source);
}

bool TPlacedFiles::HoldsOther(const std::string& target, const std::string& source) const {
  std::lock_guard lock(FLock);
  const auto isFromElsewhere = [&](const auto& files, const std::string& name) {
    const auto file = files.find(FHash(name));
    return file != files.end() && file->second != FHash(source);
  };
  if (isFromElsewhere(FFiles, target)) return FileOps::Exists(target);
  return isFromElsewhere(FInAnyCase, Text::Lower(target)) && FileOps::IgnoresCapitals(target);
}

}  // namespace Brantex
