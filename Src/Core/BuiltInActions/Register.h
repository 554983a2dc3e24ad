#pragma once

namespace Brantex {
// Registers the action types that the core brings, once per process.
void RegisterCoreActions();
}  // namespace Brantex
