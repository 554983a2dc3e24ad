#pragma once
#include <algorithm>
#include <string>
#include <vector>

namespace Brantex {

// The variables that one expansion or reset is evaluating, so that one that needs itself is found out. Names are compared exactly; callers pass lower-case full names.
class TVariableAntiRecursion {
 public:
  bool TryPushVariable(const std::string& fullName) {  // false: it is already being evaluated
    if (std::find(FStack.begin(), FStack.end(), fullName) != FStack.end()) return false;
    FStack.push_back(fullName);
    return true;
  }
  bool TryPopVariable(const std::string& fullName) {  // false: it is not the one on top
    if (FStack.empty() || FStack.back() != fullName) return false;
    FStack.pop_back();
    return true;
  }

 private:
  std::vector<std::string> FStack;
};

}  // namespace Brantex
