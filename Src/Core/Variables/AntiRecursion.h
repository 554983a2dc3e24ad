#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "Core/Variables/Interfaces.h"

namespace Brantex {

// The guard of one expansion or reset. Names are compared exactly; callers pass lower-case full names.
class TVariableAntiRecursion : public IVariableAntiRecursion {
 public:
  bool TryPushVariable(const std::string& fullName) override {
    if (std::find(FStack.begin(), FStack.end(), fullName) != FStack.end()) return false;
    FStack.push_back(fullName);
    return true;
  }
  bool TryPopVariable(const std::string& fullName) override {
    if (FStack.empty() || FStack.back() != fullName) return false;
    FStack.pop_back();
    return true;
  }

 private:
  std::vector<std::string> FStack;
};

}  // namespace Brantex
