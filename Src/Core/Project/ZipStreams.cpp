#include "Core/Project/ZipStreams.h"

#include "Core/Utils/Crypto.h"
#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Zip.h"

namespace Brantex::TMwProjectZipToStream {
namespace {

std::string EntryName(TProjectFileVersion version) {
  static constexpr const char* extensions[] = {"", "mwp", "mwp2", "mwp6", "mwp7", "mwp8"};
  return std::string("project.") + extensions[size_t(version)];
}

std::string Password() { return TCryptoUtils::KeyText("ProjectArchive"); }

}  // namespace

void StoreProject(const std::string& fileName, std::string_view data, bool encrypted, unsigned mode) {
  SaveFile(TPathUtils::Native(fileName), ZipFile(EntryName(cCurrentProjectFileVersion), data, encrypted ? Password() : std::string()),
           mode);
}

std::string ExtractProject(const std::string& fileName, TProjectFileVersion version) {
  return UnzipFile(ReadFile(TPathUtils::Native(fileName)), EntryName(version), Password()).value_or(std::string());
}

}  // namespace Brantex::TMwProjectZipToStream
