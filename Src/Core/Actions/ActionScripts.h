#pragma once
#include <memory>
#include <string>

#include "Core/ActionScript.h"

namespace Brantex {

class TMwAction;

struct EScriptEngineNotAvailable : Exception { using Exception::Exception; };

// Runs the scripts of actions. The scripting layer supplies it at start-up; without it every script that is not blank fails.
class IActionScripts {
 public:
  virtual ~IActionScripts() = default;
  // The value of a condition. Raises the script's error, or EScriptEngineNotAvailable when no engine knows the language.
  virtual bool Evaluate(TMwAction& action, TBuildScript& script) = 0;
  // Runs an event script together with the project's global script of its language; its parameter values are read and written in place.
  // False: it failed, `error` says why. Raises when no engine could be had.
  virtual bool Execute(TMwAction& action, TBuildScript& script, const std::string& globalScript, bool enableDebugger, TVariant& result, std::string& error) = 0;
  // From any thread: whether a script runs for the action, and its end.
  virtual bool IsRunning(const TMwAction& action) = 0;
  virtual void Interrupt(const TMwAction& action) = 0;
};

// Null until it is set.
std::shared_ptr<IActionScripts> ActionScripts();
void SetActionScripts(const std::shared_ptr<IActionScripts>& value);

}  // namespace Brantex
