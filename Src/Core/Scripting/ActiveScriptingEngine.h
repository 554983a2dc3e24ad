#pragma once
#include "Core/Scripting/Interfaces.h"
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex {

class TScriptSite;
class TUserVarWrapper;

// The engine of VBScript and JavaScript. It makes a script's text a procedure, joins it with the common texts and the files that they
// include, gives it its names, and says in which of the texts an error lies.
class TMwActiveScriptEngine : public TMwScriptEngine {
 public:
  TMwActiveScriptEngine(const TScriptEngineClass& engineClass, std::unique_ptr<IScriptRuntime> runtime)
      : FClass(engineClass), FRuntime(std::move(runtime)) {}

  void SetAction(const PAction& value) override;
  bool ExecuteScript(TBuildScript& script, const std::vector<TCommonScript>& commonScripts, TVariant& result, std::string& error) override;
  bool EvaluateScript(const std::string& name, const std::string& expression, const std::vector<TCommonScript>& commonScripts) override;
  bool CheckScriptSyntax(const std::string& text, int& line, int& column, std::string& message) override;
  std::vector<TDoubtfulName> TakeDoubts() override { return std::move(FDoubts); }
  bool CheckCondition(const std::string& expression, int& line, int& column, std::string& message) override;
  static const TClass& WScriptClass();  // what "WScript" has beside the members of the action

  void AddItem(const std::string& name, const TVariant& object, bool globalMembers) override {
    FItems.push_back({name, object, globalMembers});
  }

 private:
  struct TItem {
    std::string Name;
    TVariant Object;
    bool GlobalMembers;
  };
  class TSession;
  class TWScript;
  void AddItemsTo(TScriptSite& site);
  TScriptSurroundings Surroundings(const std::stop_token& stop, const std::shared_ptr<TUserVarWrapper>& names);
  std::vector<TScriptUnit> JoinTexts(TBuildScript& script, const std::vector<TCommonScript>& commonScripts);
  std::vector<TScriptUnit> SharedTexts(const std::string& expression, const std::vector<TCommonScript>& commonScripts);
  void AddIncludes(std::vector<TScriptUnit>& units);
  TVariant CallProcedure(const std::stop_token& stop, TBuildScript& script, const std::vector<TCommonScript>& commonScripts);

  const TScriptEngineClass& FClass;
  const std::unique_ptr<IScriptRuntime> FRuntime;
  std::vector<TItem> FItems;
  std::vector<TDoubtfulName> FDoubts;
  std::optional<int> FQuitCode;  // the script has ended itself
  std::stop_source FEnd;         // of the present run
};

}  // namespace Brantex
