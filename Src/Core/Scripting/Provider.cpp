#include "Core/Scripting/Provider.h"

namespace Brantex {
namespace {
constexpr size_t kIdleEngines = 4;
}

PScriptEngine TMwScriptEngineProvider::GetEngine(const std::string& language, bool forceNew) {
  const TScriptEngineClass* engineClass = GetEngineClass(language);
  if (!engineClass) throw Exception("No script engine registered for language : " + language);
  TEntry entry{engineClass, nullptr};
  if (!forceNew) {
    std::lock_guard lock(FLock);
    auto idle = std::find_if(FFreeEngines.begin(), FFreeEngines.end(), [&](const TEntry& e) { return e.Class == engineClass; });
    if (idle != FFreeEngines.end()) {
      entry = *idle;
      FFreeEngines.erase(idle);
    }
  }
  if (!entry.Engine) entry.Engine = engineClass->Create();
  if (!entry.Engine) throw Exception("No script engine available for language : " + language);
  std::lock_guard lock(FLock);
  FBusyEngines.push_back(entry);
  return entry.Engine;
}

void TMwScriptEngineProvider::ReleaseEngine(const PScriptEngine& engine, bool returnToPool) {
  engine->SetAction(nullptr);
  engine->SetDisableVariables(false);
  engine->SetStopToken({});
  std::lock_guard lock(FLock);
  auto busy = std::find_if(FBusyEngines.begin(), FBusyEngines.end(), [&](const TEntry& e) { return e.Engine == engine; });
  if (busy == FBusyEngines.end()) return;
  if (returnToPool && busy->Class->CanBeCached() && FFreeEngines.size() < kIdleEngines) FFreeEngines.push_back(*busy);
  FBusyEngines.erase(busy);
}

std::vector<PScriptEngine> TMwScriptEngineProvider::GetEnginesForAction(const TMwAction& action) {
  std::lock_guard lock(FLock);
  std::vector<PScriptEngine> found;
  for (const TEntry& entry : FBusyEngines) {
    if (entry.Engine->WorksFor(action)) found.push_back(entry.Engine);
  }
  return found;
}

void TMwScriptEngineProvider::RegisterEngineClass(std::unique_ptr<TScriptEngineClass> engineClass) {
  if (!GetEngineClass(engineClass->EngineLanguage())) FClasses.push_back(std::move(engineClass));
}

const TScriptEngineClass* TMwScriptEngineProvider::GetEngineClass(const std::string& language) const {
  for (const auto& c : FClasses) {
    if (Text::Same(c->EngineLanguage(), language)) return c.get();
  }
  return nullptr;
}

std::vector<std::string> TMwScriptEngineProvider::GetLanguages() const {
  std::vector<std::string> names;
  for (const auto& c : FClasses) names.push_back(c->EngineLanguage());
  return names;
}

// Never freed: an engine of another library may not outlive that library's own end.
TMwScriptEngineProvider& TCoreScripting::Provider() {
  static auto* provider = new TMwScriptEngineProvider;
  return *provider;
}

std::vector<TScriptFault> FindScriptFaults(TMwAction* action, TBuildScript& script) {
  const TScriptEngineClass* language = TCoreScripting::Provider().GetEngineClass(script.GetScriptLanguage());
  return language ? language->FindFaults(action, script) : std::vector<TScriptFault>();
}

std::shared_ptr<TMwScriptDebuggerOptions> ScriptSettings() {
  static const auto defaults = New<TMwScriptDebuggerOptions>();
  auto options = ScriptOptions();
  return options ? options : defaults;
}

}  // namespace Brantex
