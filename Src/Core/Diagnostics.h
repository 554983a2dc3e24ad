#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "Platform/Format.h"

namespace Brantex {

// Notes for the developers of the system, of four levels. Nothing of a run is logged through it.
class ILogger {
 public:
  virtual ~ILogger() = default;
  virtual void Log(int level, std::string_view message) = 0;
  void Log(int level, std::string_view format, const std::vector<TVariant>& arguments) { Log(level, Format(format, arguments)); }
};

class TNullLogger : public ILogger {
 public:
  using ILogger::Log;
  void Log(int, std::string_view) override {}
};

// The process's logger. It discards everything until a developer puts another in its place, before threads run.
struct TDiagnostics {
  static inline std::shared_ptr<ILogger> _Log = std::make_shared<TNullLogger>();
};

}  // namespace Brantex
