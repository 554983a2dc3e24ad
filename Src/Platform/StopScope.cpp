#include "Platform/StopScope.h"

#include <utility>

namespace Brantex {

static thread_local std::stop_token tStop;

TStopScope::TStopScope(std::stop_token stop) : FBefore(std::exchange(tStop, std::move(stop))) {}
TStopScope::~TStopScope() { tStop = std::move(FBefore); }
const std::stop_token& TStopScope::Current() { return tStop; }

}  // namespace Brantex
