#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// What is looked for in the log of a build: "action:text" means titles of actions, "message:text" logged lines, any other text both.
struct TLogSearch {
  explicit TLogSearch(std::string_view searchText);
  bool InTitles = true, InMessages = true;
  std::string Text;
};

}  // namespace Brantex
