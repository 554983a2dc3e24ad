#pragma once
#include "Forms/Page.h"

namespace Brantex {

// A page with a grid whose rows take different things.
class IHasCells {
 public:
  struct TCell {
    std::vector<std::string> Items;            // to choose from
    bool IsClosed = false;                     // nothing but the items
    bool IsNumber = false;                     // a whole one
    std::string Default = {};                  // what counts while nothing stands there
    std::optional<std::string> Password = {};  // "****" stands there for it
  };
  virtual ~IHasCells() = default;
  virtual TCell CellOf(const TControl& grid, size_t row) = 0;  // in the second column
};

}  // namespace Brantex
