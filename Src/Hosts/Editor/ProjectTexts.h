#pragma once
#include <functional>

#include "Core/Completion/ScriptNames.h"
#include "Core/Interfaces.h"

namespace Brantex {

// What the project itself has, in place of a name.
inline constexpr std::string_view kProjectSettings = "Project settings";

// One that a project's file holds, but for secrets.
struct TProjectText {
  enum TKind {
    Plain,       // a run takes it as it is
    Expression,  // it may name variables
    Script,
    Variable,  // a setting that is the name of one
    Fixed      // no text, a word of the program's own, or the own name of a variable
  };
  std::string ActionID;  // none: something else has it
  std::string Property;  // of the action, or its script; without an action the name of what has it
  std::string Value;
  TKind Kind = Plain;
  std::string Language = {};      // of a script
  const TProperty* Of = nullptr;  // null for a property that only a package knows
  PVariableNameSpace Level;       // on which its variables are looked up
  std::function<void(const std::string& value)> Set;
};

// Those of an object before those of what lies in it. The last one of an action has no property: it is what the tree calls the action.
void ForEachText(const PProject& project, const std::function<void(const TProjectText& text)>& call);

}  // namespace Brantex
