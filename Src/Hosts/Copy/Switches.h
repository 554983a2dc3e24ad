#pragma once
#include <map>
#include <string>
#include <vector>

#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {

struct EBadSwitch : Exception {
  using Exception::Exception;
};

// A command line whose switches begin with "/". So do paths here: an argument is a switch when the program knows it.
class TSwitches {
 public:
  // Lists of names, parted by blanks.
  struct TKnown {
    std::vector<std::string> Plain;   // "/S"
    std::vector<std::string> Valued;  // "/MAX:", which holds its value
    std::vector<std::string> Lists;   // "/XF", to which the names that follow belong
  };
  explicit TSwitches(const TKnown& known) : FKnown(known) {}

  void Add(const std::vector<std::string>& arguments);  // raises EBadSwitch
  // Of a switch, by its name as it is known.
  bool Has(std::string_view name) const { return FFound.contains(name); }
  const std::vector<std::string>& Values(std::string_view name) const;  // in their order
  std::string Value(std::string_view name) const;                       // the last one; empty when there is none
  std::vector<std::string> Names;                                       // what is no switch: the source and the destination first

 private:
  bool AddSwitch(const std::string& argument, std::vector<std::string>*& list);
  const TKnown& FKnown;
  std::map<std::string, std::vector<std::string>, std::less<>> FFound;
};

}  // namespace Brantex
