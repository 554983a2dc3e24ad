#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace Brantex::Text {

// The place so many UTF-16 units behind the one at `pos`, where a letter begins. What is left of them lies behind the end or, when it is 1, within a pair.
size_t SkipUnits(std::string_view s, size_t pos, uint64_t& units);

}  // namespace Brantex::Text
