#pragma once
#include <string>

namespace Brantex {

// A name in a script by which its author may have meant one of the project's variables, or not.
struct TDoubtfulName {
  // The language's own function, without arguments; or what a loop counts with, though nobody has declared it.
  enum TKind { OfFunction, OfLoop };
  TKind Kind = OfFunction;
  std::string Name;      // as it stands there
  std::string Function;  // as the language writes it
  int Line = 0, Column = 0;
};

}  // namespace Brantex
