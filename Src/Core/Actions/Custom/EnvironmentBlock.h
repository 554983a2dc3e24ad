#pragma once
#include "Core/Process/EnvBlock.h"
#include "Platform/Strings.h"

namespace Brantex {

// The environment of the program that a custom action starts, as its scripts change it. The names of its members have a case.
class TCustomEnvironmentBlock : public TObject, public IDispatch {
 public:
  TCustomEnvironmentBlock() = default;
  explicit TCustomEnvironmentBlock(TEnvBlock block) : FEnvironmentBlock(std::move(block)) {}
  bool IsAltered() const { return FIsAltered; }
  const TEnvBlock& Variables() const { return FEnvironmentBlock; }
  void SetEnvironment(const TStrings& lines) { FEnvironmentBlock.ApplyValues(lines.Lines()); }

  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return TMemberKind::Method; }
  std::vector<std::string> MemberNames() override;

 private:
  TEnvBlock FEnvironmentBlock;
  bool FIsAltered = false;
};

}  // namespace Brantex
