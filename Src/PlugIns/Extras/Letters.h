#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// The text with each letter as one character, as dictionaries have it: an accent that stands by itself is joined to its letter, and soft hyphens go.
// With `entities` letters that are written as "&ouml;" or "&#246;" are put in their place too; any other entity stays.
std::string WithWholeLetters(std::string_view text, bool entities);

}  // namespace Brantex
