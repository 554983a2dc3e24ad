#pragma once
#include <string_view>

namespace Brantex {

class TEvent;
class TStrings;

constexpr int kProcessStopped = 999;

// Runs a program, as scripts do. `output` takes all that a program wrote which was waited for. The result is the exit code; 0 when not waiting;
// kProcessStopped when `stopEvent` ended it; the system's error code when it did not start, which then also stands in `output`.
int RunProcess(std::string_view program, std::string_view parameters, bool wait, std::string_view startFolder = {},
               TStrings* output = nullptr, TEvent* stopEvent = nullptr);

}  // namespace Brantex
