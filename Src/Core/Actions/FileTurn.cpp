#include "Core/Actions/FileTurn.h"

#include <condition_variable>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

struct TFilesInWork {
  std::mutex Guard;
  std::condition_variable Freed;
  std::set<std::string> Names;
};

TFilesInWork& FilesInWork() {
  static TFilesInWork files;
  return files;
}

// The same for every way to the file.
std::string RealName(const std::string& path) {
  const std::string full = TPathUtils::ExpandRelativePath(path);
  if (const std::unique_ptr<char, void (*)(void*)> real{realpath(full.c_str(), nullptr), std::free}) return real.get();
  std::error_code error;  // the file is yet to be made
  const std::string real = std::filesystem::weakly_canonical(full, error).string();
  return error ? full : real;
}

}  // namespace

TFileTurn::TFileTurn(TMwAction& action, const std::string& path) : FFile(RealName(path)) {
  TFilesInWork& files = FilesInWork();
  std::unique_lock guard(files.Guard);
  while (!files.Names.insert(FFile).second) {
    files.Freed.wait_for(guard, std::chrono::milliseconds(50));
    guard.unlock();
    if (action.IsEnding()) throw EFailAction("Stopped while another action was changing " + path);
    guard.lock();
  }
}

TFileTurn::~TFileTurn() {
  TFilesInWork& files = FilesInWork();
  std::lock_guard guard(files.Guard);
  files.Names.erase(FFile);
  files.Freed.notify_all();
}

}  // namespace Brantex
