#pragma once
#include <string>
#include <string_view>

#include "Platform/Exception.h"

namespace Brantex {

std::string ToBase64(std::string_view bytes);   // in one line
std::string FromBase64(std::string_view text);  // raises EConvertError; the text has no line breaks

}  // namespace Brantex
