#pragma once
#include <stdexcept>
#include <string>

namespace Brantex {

// Base of every failure of the system. Each area derives its own family: `struct EIoCException : Exception { using Exception::Exception; };`
struct Exception : std::runtime_error {
  explicit Exception(const std::string& message);  // in which a folder that is held open gets its name
  std::string Message() const { return what(); }
};

// A text or variant that does not convert.
struct EConvertError : Exception {
  using Exception::Exception;
};
// A call to the operating system that failed, with the system's error code.
struct EOSError : Exception {
  EOSError(const std::string& message, int code) : Exception(message), Code(code) {}
  explicit EOSError(int code);  // the system's own message
  int Code;
};
std::string SystemMessage(int code);

// A broken promise between two parts of the program; never caused by input.
struct EAssertionFailed : Exception {
  using Exception::Exception;
};

// The class name of an exception without its namespaces ("EConvertError"), as scripts and logs show it.
std::string ClassNameOf(const std::exception& e);
// Raises EAssertionFailed with the text when the condition does not hold.
void Assert(bool condition, const char* message);

}  // namespace Brantex
