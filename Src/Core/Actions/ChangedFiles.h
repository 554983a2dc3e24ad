#pragma once
#include <array>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "Core/Actions/Tries.h"

namespace Brantex {

// For one execution of an action that changes the files of a set where they lie. None of them gets the same change twice: neither by a link to it in the
// set, nor since the action, or what is around it, is tried again. One that was written anew meanwhile does.
class TChangedFiles {
 public:
  TChangedFiles(TMwAction& action, const std::string& change = {});  // what it makes of each file
  bool Has(const std::string& file);
  void Change(const std::string& file, const std::function<void()>& change);  // unless it has it

 private:
  using TState = std::array<int64_t, 5>;  // which file it is, and of what size and date
  struct TPass {
    std::string Action, Change;
    TTries Tries;
  };
  struct TMemory {
    std::mutex Lock;
    std::map<TState, std::vector<TPass>> Files;  // as the last of these passes has left them
  };
  static TState StateOf(const std::string& file);

  const TPass FNow;
  TMemory& FMemory;  // of the whole run
  std::set<TState> FDone;
  std::set<std::filesystem::path> FPlaces;  // of these, without links
};

}  // namespace Brantex
