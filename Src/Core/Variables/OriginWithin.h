#pragma once
#include <string_view>

#include "Core/Variables/ExpandedText.h"

// A text that stays an expression may have pieces from outside, such as "%BASE%/" with a line of a file. It is known by its letters, wherever it is kept
// until it is evaluated: its value then counts as what these pieces are.
namespace Brantex {

struct TValueWithin {
  size_t Start, End;  // in the expression, where its signs are doubled
  TOrigin Origin;
  bool operator==(const TValueWithin&) const = default;
};

// The origin of all its pieces; below Outside it says nothing. `values`: where it is known which pieces are no part of the project's own text.
void KeepOriginWithin(std::string_view expression, TOrigin origin, std::vector<TValueWithin> values = {});
TOrigin OriginWithin(std::string_view expression);  // Text when none is known
std::vector<TValueWithin> ValuesWithin(std::string_view expression);

// Of two texts that are joined, neither of them an expression.
TOrigin OriginOfBoth(std::string_view text, TOrigin origin, std::string_view more, TOrigin originOfMore);

}  // namespace Brantex
