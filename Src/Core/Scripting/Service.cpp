#include "Core/Scripting/Service.h"

namespace Brantex {

void TCoreScriptingService::RegisterGlobalWrapper(TFunctionsMaker maker) {
  if (std::find(FGlobalWrappers.begin(), FGlobalWrappers.end(), maker) == FGlobalWrappers.end()) FGlobalWrappers.push_back(maker);
}

void TCoreScriptingService::RegisterConstant(const std::string& name, const TVariant& value) {
  std::lock_guard lock(FLock);
  const auto [entry, isNew] = FConstantNumbers.emplace(name, int(FConstants.size()));
  if (isNew) FConstants.push_back(value);
  else FConstants[size_t(entry->second)] = value;
}

int TCoreScriptingService::FindConstant(std::string_view name) const {
  std::shared_lock lock(FLock);
  auto it = FConstantNumbers.find(name);
  return it == FConstantNumbers.end() ? -1 : it->second;
}

TVariant TCoreScriptingService::GetConstant(int number) const {
  std::shared_lock lock(FLock);
  return FConstants.at(size_t(number));
}

std::vector<std::string> TCoreScriptingService::ConstantNames() const {
  std::shared_lock lock(FLock);
  std::vector<std::string> names;
  for (const auto& [name, number] : FConstantNumbers) names.push_back(name);
  return names;
}

void TCoreScriptingService::RegisterMembers(const TEnumInfo& info, bool asBits) {
  for (size_t i = 0; i < info.Members.size(); ++i) RegisterConstant(info.Members[i], asBits ? int(1u << (i % 32)) : int(i));
}

TCoreScriptingService& CoreScriptingService() {
  static TCoreScriptingService service;
  return service;
}

}  // namespace Brantex
