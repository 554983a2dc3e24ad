#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// What a terminal may get of texts that hold the names of files and what programs say: colours. Other control signs would move the cursor, change the
// window or type for the user; they stand as "^[". The text comes in any pieces.
class TTerminalFilter {
 public:
  std::string Pass(std::string_view text);

 private:
  std::string FRest;  // the begin of a sign or of a colour that goes on in the next piece
};

void GuardTerminals();     // from now on all that is printed goes through a filter where a terminal shows it
void EraseTerminalLine();  // the one that is being printed

}  // namespace Brantex
