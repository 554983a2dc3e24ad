#pragma once
#include <string>

namespace Brantex {

// What calls PAM.
struct TLoginModule {
  static constexpr const char* kName = "Login";
  void (*CheckPassword)(const std::string& name, const std::string& password);  // raises EOSError
};

}  // namespace Brantex
