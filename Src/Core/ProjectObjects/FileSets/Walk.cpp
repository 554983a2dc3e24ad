#include "Core/ProjectObjects/FileSets/Walk.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Threads.h"

namespace Brantex {

TFileSetWalk::TFileSetWalk(const TSettings& settings)
    : FSettings(settings), FBase(TPathUtils::EnsureTrailingDelimiter(settings.BaseDirectory)) {
  for (const auto& pattern : settings.Excluded.Items()) {
    TExcluded excluded{TFileSetPatternParts(pattern->GetExpandedItem(), {}), {}};
    if (!excluded.Parts.Mask.empty()) excluded.Mask.emplace(excluded.Parts.Mask);
    FExcluded.push_back(std::move(excluded));
  }
}

void TFileSetWalk::Include(const TMwFileSetPattern& pattern) {
  for (size_t i = FFound.size(); i < FFiles.size(); ++i) FFound.insert(FFiles[i]);
  FPattern = &pattern;
  FParts.emplace(pattern.GetExpandedItem(), "*.*");
  FMask.emplace(FParts->Mask);
  const std::string start = FParts->Base.empty() ? FBase : FBase + FParts->Base.substr(1) + "/";
  FStart = start.size() - 1;
  WalkFolder(start);
}

void TFileSetWalk::WalkFolder(const std::string& folder) {
  std::vector<TEntry> entries;
  if (IsStopped() || !ReadFolder(folder, entries)) return;
  if (IsListed(std::string_view(folder).substr(FStart))) ListFolder(folder, entries);
  if (!FPattern->Recurse && FParts->Sub.empty()) return;
  for (const TEntry& entry : entries) {
    if (!entry.IsFolder || entry.IsLink || (entry.Name[0] == '.' && !FSettings.RecurseHidden)) continue;
    const std::string next = folder + entry.Name + "/";
    if (!IsFolderExcluded(std::string_view(next).substr(FStart))) WalkFolder(next);
  }
}

TFileSetWalk::TEntry TFileSetWalk::Entry(int folder, const char* name, unsigned char type) {
  struct stat info {};
  if (type == DT_UNKNOWN && fstatat(folder, name, &info, AT_SYMLINK_NOFOLLOW) == 0) type = static_cast<unsigned char>(IFTODT(info.st_mode));
  const bool isLink = type == DT_LNK;
  return {name, isLink ? fstatat(folder, name, &info, 0) == 0 && S_ISDIR(info.st_mode) : type == DT_DIR, isLink};
}

// False for a folder that isn't there or that can't be read.
bool TFileSetWalk::ReadFolder(const std::string& folder, std::vector<TEntry>& entries) {
  DIR* dir = opendir(folder.c_str());
  if (!dir) {
    if (errno != ENOENT && errno != ENOTDIR && FSettings.Action)
      FSettings.Action->LogWarning("Cannot read folder " + folder + ": " + SystemMessage(errno));
    return false;
  }
  TFinally closing([&] { closedir(dir); });
  while (const dirent* entry = readdir(dir)) {
    const std::string_view name = entry->d_name;
    if (name == "." || name == ".." || IsUnfinishedFile(name)) continue;
    entries.push_back(Entry(dirfd(dir), entry->d_name, entry->d_type));
  }
  std::sort(entries.begin(), entries.end(), [](const TEntry& a, const TEntry& b) { return a.Name < b.Name; });
  return true;
}

void TFileSetWalk::ListFolder(const std::string& folder, const std::vector<TEntry>& entries) {
  const std::vector<const TMask*> excluded = MasksFor(std::string_view(folder).substr(FBase.size() - 1));
  const TIncludedAttributes wanted = FPattern->IncludedAttributes;
  for (const TEntry& entry : entries) {
    if (wanted == (entry.IsFolder ? TIncludedAttributes::FilesOnly : TIncludedAttributes::DirectoriesOnly) || !FMask->Matches(entry.Name))
      continue;
    if (IsStopped()) return;
    if (std::any_of(excluded.begin(), excluded.end(), [&](const TMask* mask) { return mask->Matches(entry.Name); })) continue;
    TFoundFile file(folder + entry.Name, entry.IsFolder);
    if (!FFound.contains(file.Path) && PassesFilters(file)) FFiles.push_back(std::move(file.Path));
  }
}

bool TFileSetWalk::PassesFilters(const TFoundFile& file) const {
  const auto& filters = FSettings.Filters.Items();
  return std::all_of(filters.begin(), filters.end(), [&](const auto& filter) { return filter->TestMatch(file); });
}

// Only the first place of the folder in the path counts.
bool TFileSetWalk::IsListed(std::string_view relativePath) const {
  if (FParts->Sub.empty()) return true;
  const size_t at = Text::Find(relativePath, FParts->Sub);
  return at != relativePath.npos && (FPattern->Recurse || at + FParts->Sub.size() == relativePath.size());
}

bool TFileSetWalk::IsFolderExcluded(std::string_view relativePath) const {
  return std::any_of(FExcluded.begin(), FExcluded.end(), [&](const TExcluded& excluded) {
    const auto& [base, sub, mask] = excluded.Parts;
    if (!mask.empty()) return false;
    return (!base.empty() && Text::Same(relativePath, base + "/")) || (!sub.empty() && Text::Find(relativePath, sub) != relativePath.npos);
  });
}

std::vector<const TMask*> TFileSetWalk::MasksFor(std::string_view relativePath) const {
  std::vector<const TMask*> masks;
  for (const TExcluded& excluded : FExcluded) {
    const std::string &base = excluded.Parts.Base, &sub = excluded.Parts.Sub;
    const bool isHere =
        base.empty() ? sub.empty() || Text::Find(relativePath, sub) != relativePath.npos : Text::Same(relativePath, base + "/");
    if (excluded.Mask && isHere) masks.push_back(&*excluded.Mask);
  }
  return masks;
}

}  // namespace Brantex
