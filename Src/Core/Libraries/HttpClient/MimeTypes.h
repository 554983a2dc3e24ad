#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// The media type that is usual for a file's extension: "text/plain" for "a.txt", "application/octet-stream" for what isn't known.
std::string MimeTypeOf(std::string_view fileName);

}  // namespace Brantex
