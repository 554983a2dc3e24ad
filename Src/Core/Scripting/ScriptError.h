#pragma once
#include <string>

#include "Platform/Exception.h"

namespace Brantex {

// A failure that a script can handle: of its own text, or of an object that it called.
struct EScriptError : Exception {
  EScriptError(int number, const std::string& description, std::string source = {}) : Exception(description), Number(number), Source(std::move(source)) {}
  int Number;
  std::string Source;  // who failed: "VBScript runtime error", the class name of an engine exception, ...
  std::string Unit;    // the source text in which it happened; empty while unknown
  int Line = 0;        // from 1; 0 while unknown
  int Column = 0;      // from 1
};

// A stop was requested. No script can handle this.
struct EScriptStopped : Exception {
  EScriptStopped() : Exception("Script execution interrupted.") {}
};

}  // namespace Brantex
