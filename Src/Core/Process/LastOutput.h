#pragma once
#include <string>
#include <vector>

namespace Brantex {

// What a program has said last. The cause of a failure often stands far above the end: the first line that names one stays, too.
class TLastOutput {
 public:
  static constexpr size_t kLongest = 10000;  // a longer line loses its middle
  void Add(const std::string& text);
  std::vector<std::string> Lines() const;
  // The line that says best why the program failed: the first one with the word "error", "fatal" or FAIL, else the last one.
  std::string MostTelling() const;

 private:
  std::vector<std::string> FLines;
  std::string FCause;
};

}  // namespace Brantex
