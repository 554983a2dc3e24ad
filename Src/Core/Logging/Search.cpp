#include "Core/Logging/Search.h"

#include "Platform/Text.h"

namespace Brantex {

TLogSearch::TLogSearch(std::string_view searchText) {
  static constexpr std::string_view inTitles = "action:", inMessages = "message:";
  if (Text::StartsWith(searchText, inTitles)) InMessages = false, searchText.remove_prefix(inTitles.size());
  else if (Text::StartsWith(searchText, inMessages)) InTitles = false, searchText.remove_prefix(inMessages.size());
  Text = searchText;
}

}  // namespace Brantex
