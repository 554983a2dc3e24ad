#pragma once
#include <string>
#include <vector>

#include "Core/Utils/IoC.h"
#include "Platform/Text.h"

namespace Brantex {

// Names that are being worked on, without case, so that one which leads back to itself is found out. Hosts and packages get a new one from
// the service container.
class IMwAntiRecursionStack {
 public:
  virtual ~IMwAntiRecursionStack() = default;
  virtual bool TryPush(const std::string& name) = 0;  // false: it is there already
  virtual std::string Pop() = 0;                      // the last one; empty when there is none
  virtual void Clear() = 0;
};

class TMwAntiRecursionStack : public IMwAntiRecursionStack {
 public:
  static void RegisterTypes() { TCoreIoCRegister::RegisterType<IMwAntiRecursionStack, TMwAntiRecursionStack>(); }

  bool TryPush(const std::string& name) override {
    if (std::any_of(FNames.begin(), FNames.end(), [&](const std::string& other) { return Text::Same(name, other); })) return false;
    FNames.push_back(name);
    return true;
  }
  std::string Pop() override {
    if (FNames.empty()) return {};
    std::string name = std::move(FNames.back());
    FNames.pop_back();
    return name;
  }
  void Clear() override { FNames.clear(); }

 private:
  std::vector<std::string> FNames;
};

}  // namespace Brantex
