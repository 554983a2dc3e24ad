#include "Platform/Zip.h"

#include "Platform/Archive/Module.h"
#include "Platform/Module.h"

namespace Brantex {

std::string ZipFile(const std::string& name, std::string_view bytes, const std::string& password) {
  return Module<TArchiveModule>().Pack(name, bytes, password);
}

std::optional<std::string> UnzipFile(std::string_view archive, const std::string& name, const std::string& password, size_t most) {
  return Module<TArchiveModule>().Unpack(archive, name, password, most);
}

}  // namespace Brantex
