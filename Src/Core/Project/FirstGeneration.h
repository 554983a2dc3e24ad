#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Project files of the very first generation name their parts in a namespace of their own.
bool IsMw1Project(std::string_view source);
// The text of such a file in the form that the reader of older projects takes. Empty when the text is no XML or holds no action; raises when it is
// no project of that generation.
std::string ConvertMw1Project(const std::string& source);

}  // namespace Brantex
