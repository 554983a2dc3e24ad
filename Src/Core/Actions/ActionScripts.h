#pragma once
#include <memory>
#include <stop_token>
#include <string>

#include "Core/Actions/ActionScript.h"
#include "Core/Actions/DoubtfulName.h"
#include "Core/Serialization/Problems.h"

namespace Brantex {

class TMwAction;
class TVariableNamespace;

struct EScriptEngineNotAvailable : Exception {
  using Exception::Exception;
};

// What a look at a script has found.
struct TScriptReading {
  std::string Error = {};               // what is wrong with it, or empty
  TReadingProblems::TPlace Place = {};  // of the error
  std::vector<TDoubtfulName> Doubts = {};
};

// Runs the scripts of actions. The scripting layer supplies it at start-up; without it every script that is not blank fails. Every script ends at
// once when the stop is requested, also when that happened before it began.
class IActionScripts {
 public:
  virtual ~IActionScripts() = default;
  // The value of a condition. Raises the script's error, or EScriptEngineNotAvailable when no engine knows the language.
  virtual bool Evaluate(TMwAction& action, TBuildScript& script, const std::stop_token& stop) = 0;
  // Runs an event script together with the project's global script of its language; its parameter values are read and written in place.
  // False: it failed, `error` says why. Raises when no engine could be had.
  virtual bool Execute(TMwAction& action, TBuildScript& script, const std::stop_token& stop, TVariant& result, std::string& error) = 0;
  // Runs a script of the action's implementation with the texts that its package has for it. It sees no variable by its name alone; the result is the
  // value as the script gave it. Where nothing logs what went wrong, it is raised.
  virtual bool ExecuteOwn(TMwAction& action, TBuildScript& script, const std::vector<TCommonScript>& common, const std::stop_token& stop,
                          TVariant& result) {
    return false;
  }
  // Raises when no engine could be had. One that stands alone is no procedure but may hold some.
  virtual TScriptReading CheckSyntax(TBuildScript& script, bool standsAlone = false) { return {}; }
  virtual std::string CommentToken(const std::string& language) { return "#"; }
  virtual std::string AnswerOf(const std::string& function, const std::string& language) {
    return {};
  }  // how it gives its value: "return …"
  virtual std::shared_ptr<TObject> CreateObject(const std::string& name) {
    return nullptr;
  }  // as a script makes it by its name; raises for an unknown one
  // A file set or property set of the action's project, as its scripts may use it beside parallel branches.
  virtual TVariant Shared(TMwAction& action, const std::shared_ptr<TObject>& set) { return set; }
  // From any thread: whether any script runs for the action, also one that the action started by itself, and its end.
  virtual bool IsRunning(const TMwAction& action) = 0;
  virtual void Interrupt(const TMwAction& action) = 0;
};

// Null until it is set, before the first run.
std::shared_ptr<IActionScripts> ActionScripts();
void SetActionScripts(const std::shared_ptr<IActionScripts>& value);

// The functions that all event scripts of a language share. A fault in them fails each of these scripts.
TScriptReading ReadSharedFunctions(const std::string& language, const std::string& functions);

// What a run says of such a name where these variables are in sight, and whether the code in which it stands may not run. An empty text: nothing.
struct TNameFault {
  std::string Text;
  bool IsError = false;
};
TNameFault FaultOf(const TDoubtfulName& name, TVariableNamespace& variables, TMwAction* action = nullptr);

}  // namespace Brantex
