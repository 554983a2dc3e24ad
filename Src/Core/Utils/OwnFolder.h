#pragma once
#include <stdlib.h>

#include <filesystem>

#include "Core/Utils/Path.h"
#include "Platform/Exception.h"

namespace Brantex {

// A temporary folder for this user alone, until it is no longer needed.
class TOwnFolder {
 public:
  TOwnFolder() : FPath(TPathUtils::GetTemporaryPath() + "/corvane-XXXXXX") {
    if (!mkdtemp(FPath.data())) throw EOSError(errno);
  }
  ~TOwnFolder() {
    std::error_code none;
    std::filesystem::remove_all(FPath, none);
  }
  TOwnFolder(const TOwnFolder&) = delete;
  TOwnFolder& operator=(const TOwnFolder&) = delete;
  const std::string& Path() const { return FPath; }
  std::string operator/(const std::string& name) const { return FPath + "/" + name; }

 private:
  std::string FPath;
};

}  // namespace Brantex
