#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Core/Serialization/Common.h"

namespace Brantex {

enum class TScriptType { stProcedure, stFunction };
enum class TScriptParamType { ptConst, ptVar };  // ptVar: read back after the script

// What the owner of a script passes when it runs.
struct TScriptParam {
  std::string Name;
  TScriptParamType ParamType = TScriptParamType::ptConst;
  TVariant ParamValue;
  std::string ParamTypeName;  // a declared type: "Boolean" or an object's class; may be empty
};

class TScriptParams {
 public:
  int GetCount() const { return int(FParams.size()); }
  TScriptParam* GetParam(int index);                    // null when out of range
  TScriptParam* GetParamByName(std::string_view name);  // without case; null when absent
  TScriptParam& AddNamedParam(const std::string& name, TScriptParamType type, const std::string& typeName = {});
  void DeleteParam(int index);
  void Clear() { FParams.clear(); }
  void SetValue(std::string_view name, const TVariant& value);  // nothing for an unknown name
  TVariant GetValue(std::string_view name);                     // empty for an unknown name
  TScriptType ScriptType = TScriptType::stProcedure;

 private:
  std::vector<std::unique_ptr<TScriptParam>> FParams;
};

// One piece of script text that belongs to an action or a project, with its language, breakpoints and parameters.
class TBuildScript : public TSerializableObject {
 public:
  CORVANE_CLASS(TBuildScript)

  // Every action has scripts, and nearly all are blank: the identity is made for the first who asks.
  void Init() override {}
  const std::string& GetObjectID() const override;

  const std::string& GetName() const { return FName; }
  void SetName(const std::string& value) { FName = value; }
  const std::string& GetScript() const { return FScript; }
  void SetScript(std::string value);  // drops one final line break
  bool IsBlank() const { return Text::IsBlank(FScript); }
  const std::string& GetScriptLanguage() const { return FScriptLanguage; }
  void SetScriptLanguage(const std::string& value) { FScriptLanguage = value; }
  void AddBreakPoint(int line);
  void RemoveBreakPoint(int line) { std::erase(FBreakPoints, line); }
  int GetBreakPointCount() const { return int(FBreakPoints.size()); }
  int GetBreakPoint(int index) const { return FBreakPoints.at(size_t(index)); }
  void ClearBreakPoints() { FBreakPoints.clear(); }
  std::string GetBreakPointsStore() const;
  void SetBreakPointsStore(const std::string& value);
  TScriptParams& GetParams() {
    if (!std::exchange(FHasParams, true)) AddParams();
    return FParams;
  }
  // For which it is written. Its parameters are made for the first who asks for them: most scripts of a project are blank.
  void SetEvent(const TScriptEvent& value) { FEvent = &value, FHasParams = false; }
  std::string_view GetHelp() const { return FEvent ? FEvent->Help : std::string_view(); }
  std::string_view HelpOfParam(std::string_view name) const;  // empty for an unknown one

 private:
  void AddParams();

  std::string FScript;
  std::string FScriptLanguage = "JavaScript";
  std::string FName;
  std::vector<int> FBreakPoints;
  TScriptParams FParams;
  const TScriptEvent* FEvent = nullptr;
  bool FHasParams = true;
};

// A text whose functions a script may use: "Project Global Script", "Action CommonScript", ...
struct TCommonScript {
  std::string Name;  // as errors call it
  std::string Text;
};

}  // namespace Brantex
