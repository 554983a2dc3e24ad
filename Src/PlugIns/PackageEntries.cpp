#include "Core/Packages/LoadContext.h"

// Part of every action package.
__attribute__((weak)) void Initialize() {}
__attribute__((weak)) void Finalize() {}
