#include "Core/Interfaces.h"

namespace Brantex {
namespace {
std::atomic<bool> isConsole = false;
}
bool GetIsConsoleProcess() { return isConsole; }
void SetIsConsoleProcess(bool value) { isConsole = value; }
}  // namespace Brantex
