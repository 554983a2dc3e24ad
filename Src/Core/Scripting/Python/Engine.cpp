#include "Core/Context/TriggerFiles.h"
#include "Core/Scripting/Provider.h"
#include "Core/Scripting/Python/Script.h"
#include "Core/Scripting/ScriptEngines.h"
#include "Core/Scripting/ScriptSite.h"
#include "Core/Scripting/VariablesCollection.h"
#include "Core/Utils/Path.h"
#include "Core/Variables/ScriptValues.h"

namespace Brantex {
namespace {

// The expression as a statement, below the comments that stand above it.
std::string ResultOf(std::string_view expression) {
  const std::string text(Text::Trim(expression));
  size_t at = 0;
  while (at < text.size() && text[at] == '#')
    at = std::min(text.find_first_not_of(" \t\r\n", std::min(text.find('\n', at), text.size())), text.size());
  const size_t line = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;
  const std::string_view first = std::string_view(text).substr(at);
  const bool isImport = first.starts_with("import ") || first.starts_with("from ");  // a later line has the answer
  return text.substr(0, line) + (isImport ? "Result = False; " : "Result = ") + text.substr(at);
}

// The engine of Python. The texts run as they are, one after another; the parameters are variables of theirs.
class TMwPythonScriptEngine : public TMwScriptEngine {
 public:
  bool ExecuteScript(TBuildScript& script, const std::vector<TCommonScript>& commonScripts, TVariant& result, std::string& error) override {
    error.clear();
    if (script.IsBlank()) return true;
    try {
      std::vector<TScriptUnit> units;
      for (const TCommonScript& common : commonScripts) {
        if (!Text::IsBlank(common.Text)) units.push_back({common.Name, common.Text});
      }
      units.push_back({script.GetName(), script.GetScript()});
      if (!Execute(script.GetParams(), std::move(units))) return false;
    } catch (const std::exception& e) {
      error = ReportFailure(script.GetName(), e);
      return false;
    }
    if (TScriptParam* parameter = script.GetParams().GetParamByName("Result")) result = IsTrue(parameter->ParamValue);
    return true;
  }

  bool EvaluateScript(const std::string& name, const std::string& expression, const std::vector<TCommonScript>& commonScripts) override {
    TFinally forget([this] { FShared.clear(); });
    for (const TCommonScript& common : commonScripts) {
      FShared.insert(FShared.end(), {common.Name, common.Text});
      TScriptTexts::AddSource(common.Text);
    }
    TScriptParams params;
    params.AddNamedParam("Result", TScriptParamType::ptVar);
    params.AddNamedParam("Action", TScriptParamType::ptConst).ParamValue = FAction;
    std::string error;
    try {
      if (Execute(params, {{name, ResultOf(expression)}}, true))
        return ToAnswer(params.GetValue("Result"), "name != \"\" or len(items) > 0");
    } catch (const EScriptError& e) {
      error = e.TextWithSource();
    }
    throw Exception("Failed to evaluate script.\r\n" + error);
  }

  bool CheckScriptSyntax(const std::string& text, int& line, int& column, std::string& message) override {
    line = column = 0;
    message = Python::FindSyntaxError(text, line, column);
    return message.empty();
  }
  bool CheckCondition(const std::string& expression, int& line, int& column, std::string& message) override {
    line = column = 0;
    message = Python::FindSyntaxError("\n" + ResultOf(expression), line, column, true);
    return message.empty();
  }
  void AddItem(const std::string&, const TVariant&, bool) override { throw Exception("AddITem not implemented on this script engine"); }

 private:
  static bool IsTrue(const TVariant& value) { return value.IsBoolean() ? value.ToBool() : !value.IsEmptyOrNull(); }

  // False: the script wrote errors, which the action has logged. The last unit is the script itself.
  bool Execute(TScriptParams& params, std::vector<TScriptUnit> units, bool isCondition = false) {
    TRun run(*this);
    AddSources(units, params);
    bool hasErrors = false;
    auto script = std::make_shared<Python::TScript>();
    const std::string own = units.back().Name;
    script->Units = std::move(units);
    script->IsCondition = isCondition;
    if (const PProject project = FAction ? FAction->GetProject() : nullptr)
      script->Project = Supports<TObject>(project->GetVariables());  // a proxy has the same
    script->LibraryFolder = TPathUtils::Native(ScriptSettings()->PythonLibraryDir);
    for (int i = 0; i < params.GetCount(); ++i) {
      const TScriptParam& param = *params.GetParam(i);
      script->Variables.push_back({param.Name, WrapForScript(param.ParamValue), param.ParamType == TScriptParamType::ptVar});
    }
    script->OnLine = [&](Python::TStream stream, const std::string& line) {
      hasErrors |= stream == Python::TStream::Errors;
      Log(stream, line);
    };
    try {
      script->Run(NamesFor(run.Stop()), run.Stop());
    } catch (EScriptError& e) {
      if (e.Unit == own) e.Unit.clear();
      throw;
    }
    if (hasErrors) return false;
    std::vector<TVariant> values;
    for (auto& variable : script->Variables) values.push_back(std::move(variable.Value));
    SetVarParams(params, std::move(values));
    return true;
  }

  void Log(Python::TStream stream, const std::string& line) {
    if (!FAction) return;
    if (stream == Python::TStream::Errors) return FAction->LogError(line);
    stream == Python::TStream::Warnings ? FAction->LogWarning(line) : FAction->LogInfo(line);
  }

  std::shared_ptr<TScriptSite> NamesFor(const std::stop_token& stop) {
    return New<TScriptSite>(TScriptContext{FAction, stop}, New<TUserVarWrapper>(FAction, TUserVarWrapper::None), [this](TScriptSite& site) {
      site.AddItem("MwTriggerFiles", TriggerFiles(), false);
      if (!FShared.empty()) site.AddItem("CorvaneShared", TVariant::Array(FShared), false);
      if (!FAction) return;
      auto variables = New<TScriptVariablesAccess>(FAction->GetVariableNameSpace());
      for (const char* name : {"CVVariables", "MwVariables"}) site.AddItem(name, variables, false);
    });
  }

  std::vector<TVariant> FShared;  // the names and texts of what a condition finds behind all other names
};

}  // namespace
}  // namespace Brantex

extern "C" const Brantex::TPythonModule CorvaneModule;
const Brantex::TPythonModule CorvaneModule{[]() -> Brantex::TMwScriptEngine* {
  Brantex::Python::Start();
  return new Brantex::TMwPythonScriptEngine;
}};
