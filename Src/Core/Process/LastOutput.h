#pragma once
#include <string>
#include <vector>

namespace Brantex {

bool SaysWhatFailed(const std::string& line);  // has the word "error", "fatal" or FAIL, and is not make's repetition of that

// What a program has said last. The cause of a failure often stands far above the end: the first line that names one stays, too.
class TLastOutput {
 public:
  static constexpr size_t kLongest = 10000;  // a longer line loses its middle
  void Add(const std::string& text);
  std::vector<std::string> Lines() const;

 private:
  std::vector<std::string> FLines;
  std::string FCause;
};

}  // namespace Brantex
