#include "Core/Scripting/Service.h"

namespace Brantex {

void TCoreScriptingService::RegisterGlobalWrapper(TFunctionsMaker maker) {
  if (std::find(FGlobalWrappers.begin(), FGlobalWrappers.end(), maker) == FGlobalWrappers.end()) FGlobalWrappers.push_back(maker);
}

void TCoreScriptingService::RegisterMembers(const TEnumInfo& info, bool asBits) {
  for (size_t i = 0; i < info.Members.size(); ++i) RegisterConstant(info.Members[i], asBits ? int(1u << (i % 32)) : int(i));
}

TCoreScriptingService& CoreScriptingService() {
  static TCoreScriptingService service;
  return service;
}

}  // namespace Brantex
