#include "Core/Scripting/Service.h"

namespace Brantex {

void TCoreScriptingService::RegisterGlobalWrapper(TFunctionsMaker maker) {
  if (std::find(FGlobalWrappers.begin(), FGlobalWrappers.end(), maker) == FGlobalWrappers.end()) FGlobalWrappers.push_back(maker);
}

void TCoreScriptingService::Register(const std::string& name, const TConstant& constant) {
  std::lock_guard lock(FLock);
  const auto [entry, isNew] = FConstantNumbers.emplace(name, int(FConstants.size()));
  if (isNew) FConstants.push_back(constant);
  else FConstants[size_t(entry->second)] = constant;
}

int TCoreScriptingService::FindConstant(std::string_view name) const {
  std::shared_lock lock(FLock);
  auto it = FConstantNumbers.find(name);
  return it == FConstantNumbers.end() ? -1 : it->second;
}

TVariant TCoreScriptingService::GetConstant(int number) const {
  std::shared_lock lock(FLock);
  return FConstants.at(size_t(number)).Value;
}

std::vector<std::string> TCoreScriptingService::ConstantNames() const {
  std::shared_lock lock(FLock);
  std::vector<std::string> names;
  for (const auto& [name, number] : FConstantNumbers) names.push_back(name);
  return names;
}

std::vector<TCoreScriptingService::TConstantInfo> TCoreScriptingService::Constants() const {
  std::shared_lock lock(FLock);
  std::vector<TConstantInfo> constants(FConstants.size());
  for (const auto& [name, number] : FConstantNumbers) {
    const TConstant& constant = FConstants[size_t(number)];
    const bool hasBoth = !constant.About.empty() && !constant.Help.empty();
    constants[size_t(number)] = {name, std::string(constant.About).append(hasBoth ? ": " : "").append(constant.Help), constant.Value};
  }
  return constants;
}

void TCoreScriptingService::RegisterMembers(const TEnumInfo& info, bool asBits, std::string_view about) {
  for (size_t i = 0; i < info.Members.size(); ++i) Register(info.Members[i], {asBits ? int(1u << (i % 32)) : int(i), about, info.Words[i]});
}

TCoreScriptingService& CoreScriptingService() {
  static TCoreScriptingService service;
  return service;
}

}  // namespace Brantex
