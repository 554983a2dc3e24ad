#include "Core/Actions/ActionScripts.h"

#include "Core/Actions/Base.h"
#include "Core/Actions/BaseIterator.h"

namespace Brantex {
namespace {
std::shared_ptr<IActionScripts> scripts;
}
std::shared_ptr<IActionScripts> ActionScripts() { return scripts; }
void SetActionScripts(const std::shared_ptr<IActionScripts>& value) { scripts = value; }

TScriptReading ReadSharedFunctions(const std::string& language, const std::string& functions) {
  const auto script = New<TBuildScript>();
  script->SetName(language + " Project Global");  // as errors of a run call them
  script->SetScriptLanguage(language);
  script->SetScript(functions);
  try {
    return script->IsBlank() ? TScriptReading() : ActionScripts()->CheckSyntax(*script, true);
  } catch (const std::exception& e) {  // a language that this machine has no engine for
    return {e.what()};
  }
}

namespace {

// A loop around the action takes its items by the variable.
bool IsOfLoopAround(const PVariable& variable, const PAction& action) {
  std::vector<PAction> loops = LoopsAround(*action);
  loops.push_back(action);
  return std::ranges::any_of(loops, [&](const PAction& around) {
    const auto* loop = dynamic_cast<const TMwBaseIterator*>(around.get());
    return loop && Text::Same(loop->GetMwVariable(), variable->GetName()) &&
           around->GetVariableNameSpace()->ResolveVariable(variable->GetName()) == variable;
  });
}

}  // namespace

// VBScript's own functions come before variables. Where the name stands in the letters of the variable and not in those in which people write the
// function, the variable is meant. What a script's loop counts with only matters where a loop of the project counts with it, too.
TNameFault FaultOf(const TDoubtfulName& name, TVariableNamespace& variables, TMwAction* action) {
  const PVariable variable = variables.IsVariableDefined(name.Name) ? variables.ResolveVariable(name.Name) : nullptr;
  if (!variable || HoldsFacts(variable->GetVariableScope())) return {};
  const std::string own = variable->GetName();
  if (name.Kind == TDoubtfulName::OfVariable) return {own == name.Name ? name.Advice : "", name.IsFault};
  if (name.Kind == TDoubtfulName::OfFunction) {
    if (own != name.Name || name.Name == name.Function || name.Name == Text::Lower(name.Function)) return {};
    return {"\"" + name.Name + "\" is VBScript's own function here, not the project's variable. Write CVVariables." + own +
                " for the variable, " + name.Function + "() for the function",
            true};
  }
  if (!action || !IsOfLoopAround(variable, action->Self<TMwAction>())) return {};
  return {"The loop over " + name.Name + " changes the project's variable " + own + ". To leave it alone, declare the script's own: Dim " +
          name.Name};
}

}  // namespace Brantex
