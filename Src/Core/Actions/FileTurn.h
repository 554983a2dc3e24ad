#pragma once
#include <string>

#include "Core/Actions/Base.h"

namespace Brantex {

// An action's turn to change a file: from reading it to writing it back, so that parallel branches lose none of each other's changes. An
// action has one turn at a time.
class TFileTurn {
 public:
  TFileTurn(TMwAction& action, const std::string& path);  // waits; fails the action when it is to end before that
  TFileTurn(const TFileTurn&) = delete;
  TFileTurn& operator=(const TFileTurn&) = delete;
  ~TFileTurn();

 private:
  const std::string FFile;
};

}  // namespace Brantex
