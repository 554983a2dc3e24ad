#pragma once
#include "Core/Serialization/ProjectFile.h"

namespace Brantex {

// Opens project files of one form. Whoever opens a file holds its TFileMutex meanwhile.
class IProjectReader {
 public:
  explicit IProjectReader(TProjectFileVersion version) : FVersion(version) {}
  virtual ~IProjectReader() = default;
  bool GetIsModified() const { return FVersion < cCurrentProjectFileVersion; }  // an older project differs from what its file holds
  TProjectFileVersion GetProjectVersion() const { return FVersion; }
  virtual PProject LoadFromFile(const std::string& fileName);   // raises
  virtual PProject LoadFromStream(std::string_view bytes) = 0;  // the project's text, even when its file is compressed

 protected:
  const TProjectFileVersion FVersion;
};

namespace TProjectReaderFactory {
std::unique_ptr<IProjectReader> CreateReader(const std::string& fileName);  // by the extension alone
}

}  // namespace Brantex
