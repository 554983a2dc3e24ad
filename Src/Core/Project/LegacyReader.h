#pragma once
#include "Core/Project/Reader.h"

namespace Brantex {

// Opens projects of the first four generations and brings them up to date: their "Main" list becomes the one that runs by default, and the
// list that ran after a failure is called from a Catch.
class TBxXMLProjectReader : public IProjectReader {
 public:
  using IProjectReader::IProjectReader;
  PProject LoadFromStream(std::string_view bytes) override;
};

}  // namespace Brantex
