#pragma once
#include <mutex>

#include "Core/Options/General.h"
#include "Core/Scripting/Interfaces.h"

namespace Brantex {

// Hands out script engines by the name of their language and keeps a few idle ones, since a new engine costs time. May be used from any
// thread.
class TMwScriptEngineProvider {
 public:
  // Raises when the language has no engine class, or when its engine cannot be made. `forceNew`: never an idle one.
  PScriptEngine GetEngine(const std::string& language, bool forceNew = false);
  // Takes an engine back and resets it. At most four idle ones are kept, over all languages.
  void ReleaseEngine(const PScriptEngine& engine, bool returnToPool);
  // The engines that were handed out and have this action.
  std::vector<PScriptEngine> GetEnginesForAction(const TMwAction& action);

  void RegisterEngineClass(std::unique_ptr<TScriptEngineClass> engineClass);    // the first one of a language stays
  const TScriptEngineClass* GetEngineClass(const std::string& language) const;  // null when there is none
  std::vector<std::string> GetLanguages() const;                                // in the order of registration

 private:
  struct TEntry {
    const TScriptEngineClass* Class;
    PScriptEngine Engine;
  };
  std::mutex FLock;  // never held over a call of an engine
  std::vector<TEntry> FFreeEngines, FBusyEngines;
  std::vector<std::unique_ptr<TScriptEngineClass>> FClasses;
};

namespace TCoreScripting {
TMwScriptEngineProvider& Provider();  // the process's one
}
std::vector<TScriptFault> FindScriptFaults(TMwAction* action, TBuildScript& script);  // as its language finds them

std::shared_ptr<TMwScriptDebuggerOptions> ScriptSettings();  // the live options, or the defaults in a host that has none

}  // namespace Brantex
