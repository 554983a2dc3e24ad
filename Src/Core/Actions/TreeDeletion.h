#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Deletes what is in a folder and below, for an action. Links are deleted and never entered. A stop ends it as a failure.
class TTreeDeletion {
 public:
  TTreeDeletion(TMwAction& action, std::function<void(int milliseconds)> pause) : FAction(action), FPause(std::move(pause)) {}

  // The folder itself stays. Raises EFailedDeletion at the first file that can't be deleted. A folder that stays is only a warning.
  void DeleteContents(const std::string& folder);
  // Tries again after the pause and says so. False when the folder is still there.
  bool DeleteFolder(const std::string& folder, int pauseMilliseconds);
  const std::string& LastError() const { return FLastError; }

  bool ReadOnlyToo = false;
  bool LogEach = false;
  bool EnableDelay = false;  // a short pause before each folder goes

 private:
  void DeleteFile(const std::string& path);
  bool TryDeleteFolder(const std::string& folder);

  TMwAction& FAction;
  std::function<void(int)> FPause;
  std::string FLastError;
};

struct EFailedDeletion : EOSError {
  EFailedDeletion(const std::string& path, const EOSError& reason) : EOSError(reason), Path(path) {}
  std::string Path;
};

bool IsRootFolder(const std::string& folder);  // where nothing may ever be deleted

}  // namespace Brantex
