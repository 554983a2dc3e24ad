#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Brantex {

// The environment for one program: begins as a copy of the engine's, then takes its own values. A name that is set also changes the one that differs
// in case only, where there was no other. Not for several threads at once.
class TEnvBlock {
 public:
  TEnvBlock();  // the engine's environment
  explicit TEnvBlock(const std::vector<std::string>& values) : TEnvBlock() { ApplyValues(values); }

  void Clear() { FVariables.clear(); }
  void LoadCurrentEnvironmentBlock();
  void AddOrSet(std::string_view name, std::string_view value);
  void ApplyValues(const std::vector<std::string>& lines);  // "NAME=value"; a line without "=" is skipped
  void RemoveVariable(std::string_view name);
  const std::vector<std::string>& GetEnvironmentBlock() const { return FVariables; }  // "NAME=value", in order
  std::string GetEnvironmentBlockText() const;                                        // each line ended by CR LF

 private:
  std::vector<std::string>::iterator Find(std::string_view name);
  std::vector<std::string> FVariables;
};

}  // namespace Brantex
