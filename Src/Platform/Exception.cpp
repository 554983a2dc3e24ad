#include "Platform/Exception.h"

#include <cxxabi.h>

#include <cstdlib>
#include <system_error>
#include <typeinfo>

#include "Platform/Files.h"

namespace Brantex {

Exception::Exception(const std::string& message) : std::runtime_error(ShownPath(message)) {}

std::string ClassNameOf(const std::exception& e) {
  int status = 0;
  char* text = abi::__cxa_demangle(typeid(e).name(), nullptr, nullptr, &status);
  std::string name = text ? text : typeid(e).name();
  std::free(text);
  size_t colon = name.rfind("::");
  return colon == std::string::npos ? name : name.substr(colon + 2);
}

std::string SystemMessage(int code) { return std::generic_category().message(code); }

EOSError::EOSError(int code) : EOSError(SystemMessage(code), code) {}

void Assert(bool condition, const char* message) {
  if (!condition) throw EAssertionFailed(message);
}

}  // namespace Brantex
