#pragma once
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "Core/Actions/DoubtfulName.h"
#include "Core/Classes/ScriptError.h"
#include "Platform/Variant.h"

namespace Brantex {

// One of the texts that are joined into a script. Errors name it and count its lines from 1.
struct TScriptUnit {
  std::string Name;
  std::string Text;
};

// What is around a script.
struct TScriptSurroundings {
  std::shared_ptr<TObject> Names;  // an IDispatch whose members are the names that the script doesn't declare
  std::stop_token Stop;
  std::function<void(const TDoubtfulName&)> OnDoubt;      // raises where the name means something else than its author thinks
  std::function<std::vector<TScriptUnit>()> SharedTexts;  // for an expression, when it uses a name that nobody else knows
};

// The interpreter of one language, as the script engine uses it: Open, then Run or Evaluate, then Close. Every failure of a script is an
// EScriptError; a stop ends the script with EScriptStopped.
class IScriptRuntime {
 public:
  virtual ~IScriptRuntime() = default;
  virtual void Open(TScriptSurroundings surroundings) = 0;  // begins anew: nothing of the last script is left
  // Puts all units into one scope, runs what stands outside of their procedures, then calls one. Afterwards the arguments hold what it left
  // in its parameters, where the language passes them by reference.
  virtual TVariant Run(const std::vector<TScriptUnit>& units, const std::string& procedure, std::vector<TVariant>& arguments) = 0;
  virtual TVariant Evaluate(const std::string& expression) = 0;
  virtual std::vector<TDoubtfulName> CheckSyntax(const std::string& text) = 0;
  virtual void Close() = 0;  // lets go of all objects
};

}  // namespace Brantex
