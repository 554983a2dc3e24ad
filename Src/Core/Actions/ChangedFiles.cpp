#include "Core/Actions/ChangedFiles.h"

#include <sys/stat.h>

#include "Core/Actions/Base.h"
#include "Core/Actions/Stepping.h"

namespace Brantex {

TChangedFiles::TState TChangedFiles::StateOf(const std::string& file) {
  struct stat info {};
  if (stat(file.c_str(), &info) != 0) return {};
  return {int64_t(info.st_dev), int64_t(info.st_ino), info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
}

TChangedFiles::TChangedFiles(TMwAction& action, const std::string& change)
    : FNow{TTargetsRunning::KeyOf(action), change, TTries(action)},
      FMemory(action.GetActionContext()->GetRunningList()->SharedMemory<TMemory>()) {}

bool TChangedFiles::Has(const std::string& file) {
  const TState state = StateOf(file);
  if (FDone.contains(state)) return true;
  std::lock_guard lock(FMemory.Lock);
  const auto known = FMemory.Files.find(state);
  if (known == FMemory.Files.end()) return false;
  const auto before = std::ranges::find_if(known->second, [this](const TPass& pass) {
    return pass.Action == FNow.Action && pass.Change == FNow.Change && FNow.Tries.Repeat(pass.Tries);
  });
  if (before == known->second.end()) return false;
  *before = FNow;  // so that another pass of a loop finds the next one
  return FDone.insert(state).second;
}

void TChangedFiles::Change(const std::string& file, const std::function<void()>& change) {
  std::error_code error;
  const std::filesystem::path place = std::filesystem::canonical(file, error);  // another branch may have changed it since
  if (FPlaces.contains(place) || Has(file)) return;
  const TState before = StateOf(file);
  change();
  const TState after = StateOf(file);
  if (after == before || after == TState()) return;
  FDone.insert(after);
  FPlaces.insert(place);
  if (FNow.Tries.IsOne()) return;
  std::lock_guard lock(FMemory.Lock);
  std::vector<TPass> passes;
  if (auto known = FMemory.Files.extract(before)) passes = std::move(known.mapped());
  passes.push_back(FNow);
  FMemory.Files[after] = std::move(passes);
}

}  // namespace Brantex
