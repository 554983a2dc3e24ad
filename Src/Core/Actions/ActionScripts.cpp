#include "Core/Actions/ActionScripts.h"

namespace Brantex {
namespace {
std::shared_ptr<IActionScripts> scripts;
}
std::shared_ptr<IActionScripts> ActionScripts() { return scripts; }
void SetActionScripts(const std::shared_ptr<IActionScripts>& value) { scripts = value; }
}  // namespace Brantex
