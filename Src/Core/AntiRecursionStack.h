#pragma once
#include <string>
#include <vector>

#include "Core/Utils/IoC.h"
#include "Platform/Text.h"

namespace Brantex {

// Names that are being worked on, without case, so that one which leads back to itself is found out. Hosts and packages get a new one from
// the service container.
class TMwAntiRecursionStack {
 public:
  static void RegisterTypes() { TCoreIoCRegister::RegisterType<TMwAntiRecursionStack, TMwAntiRecursionStack>(); }

  bool TryPush(const std::string& name) {  // false: it is there already
    if (std::any_of(FNames.begin(), FNames.end(), [&](const std::string& other) { return Text::Same(name, other); })) return false;
    FNames.push_back(name);
    return true;
  }
  std::string Pop() {  // the last one; empty when there is none
    if (FNames.empty()) return {};
    std::string name = std::move(FNames.back());
    FNames.pop_back();
    return name;
  }
  void Clear() { FNames.clear(); }

 private:
  std::vector<std::string> FNames;
};

}  // namespace Brantex
