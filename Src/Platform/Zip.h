#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "Platform/Exception.h"

// ZIP archives that hold one file.
namespace Brantex {

struct EZipError : Exception {
  using Exception::Exception;
};

// The bytes of an archive. With a password the file is encrypted in the traditional way, which every ZIP tool reads.
std::string ZipFile(const std::string& name, std::string_view bytes, const std::string& password = {});

// The file of that name or, when there is none, the archive's first one; nothing when the archive is empty. The password is used where one
// is needed. A few bytes of an archive can stand for more than the machine's memory: a larger file is refused.
std::optional<std::string> UnzipFile(std::string_view archive, const std::string& name, const std::string& password = {},
                                     size_t most = 256 << 20);

}  // namespace Brantex
