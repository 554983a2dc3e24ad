#pragma once

namespace Brantex {

// An action that finds by its own ID what an earlier run of the project has kept for it: it would lose that with another one.
class IKeepsByID {
 public:
  virtual ~IKeepsByID() = default;
};

}  // namespace Brantex
