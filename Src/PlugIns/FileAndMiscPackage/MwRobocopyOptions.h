#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// Where the program is that the robocopy actions run: unless somebody says otherwise, the one beside the runner.
class TMwRobocopyOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwRobocopyOptions)
  TMwRobocopyOptions() : TMwOptionsObject({.Name = "Robocopy", .Key = "Robocopy", .Category = "Archivers"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string RobocopyPath;
};

std::shared_ptr<TMwRobocopyOptions> RobocopyOptions();  // the live object

}  // namespace Brantex
