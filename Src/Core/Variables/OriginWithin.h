#pragma once
#include <string_view>

#include "Core/Variables/ExpandedText.h"

// A text that stays an expression may have pieces from outside, such as "%BASE%/" with a line of a file. It is known by its letters, wherever it is kept
// until it is evaluated: its value then counts as what these pieces are.
namespace Brantex {

void KeepOriginWithin(std::string_view expression, TOrigin origin);  // of its pieces; below Outside it says nothing
TOrigin OriginWithin(std::string_view expression);                   // Text when none is known

// Of two texts that are joined, neither of them an expression.
TOrigin OriginOfBoth(std::string_view text, TOrigin origin, std::string_view more, TOrigin originOfMore);

}  // namespace Brantex
