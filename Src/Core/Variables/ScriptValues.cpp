#include "Core/Variables/ScriptValues.h"

#include "Core/Variables/OriginWithin.h"

namespace Brantex {
namespace {

thread_local TScriptTexts* tInnermost = nullptr;

uint64_t HashOf(std::string_view text) { return std::hash<std::string_view>()(text); }

// "%NAME%", "$(NAME)" and "%!NAME%" without their marks.
std::string NameIn(std::string_view reference) {
  const size_t start = reference.find_first_not_of("%$(!"), end = reference.find_last_not_of("%)");
  return start == reference.npos || end < start ? std::string() : std::string(reference.substr(start, end - start + 1));
}

}  // namespace

TScriptTexts::TScriptTexts(TWarn warn) : FWarn(std::move(warn)), FOuter(std::exchange(tInnermost, this)) {}

TScriptTexts::~TScriptTexts() { tInnermost = FOuter; }

void TScriptTexts::AddSource(std::string_view text) {
  if (tInnermost && !text.empty() && !tInnermost->IsSource(text)) tInnermost->FSources.emplace_back(text);
}

bool TScriptTexts::HasSource(std::string_view text) { return !tInnermost || tInnermost->IsSource(text); }

void TScriptTexts::Keep(const TVariant& text, TOrigin origin) {
  if (tInnermost) tInnermost->FKept.insert_or_assign(text.HashOfText(), origin);
}

bool TScriptTexts::IsSource(std::string_view text) const {
  return std::ranges::any_of(FSources, [text](const std::string& source) { return source.find(text) != source.npos; });
}

TOrigin TScriptTexts::Settle(std::string& text, IVariableNameSpace& names, const std::string& variable) const {
  if (const auto kept = FKept.find(HashOf(text)); kept != FKept.end()) return kept->second;
  const bool isOwn = IsSource(text);
  std::string joined;  // names a variable, but the script doesn't write it so
  const bool isExpression = KeepReferences(text, [&](std::string_view reference) {
    if (IsSource(reference)) return true;
    if (joined.empty() && names.ResolveVariable(NameIn(reference))) joined = reference;
    return false;
  });
  if (!joined.empty()) {
    FWarn(variable + " gets " + joined +
          " as a plain text, since it doesn't stand so in the script. Action.ExpandExpression gives the value.");
  }
  const TOrigin origin = isOwn ? TOrigin::Text : TOrigin::Outside;
  if (!isExpression) return origin;
  KeepOriginWithin(text, origin);
  return TOrigin::Expression;
}

TVariant GetForScript(IVariableNameSpace& names, const std::string& name) {
  const TVariant value = names.GetVariableValue(name);
  const PVariable variable = names.ResolveVariable(name);
  if (!variable || !value.IsText() || !tInnermost) return value;
  if (const TOrigin origin = variable->GetOrigin(); origin != TOrigin::Expression) TScriptTexts::Keep(value, origin);
  else TScriptTexts::AddSource(variable->GetIsMacro() ? variable->GetDefaultValue() : value.Text());
  return value;
}

void SetFromScript(IVariableNameSpace& names, const std::string& name, const TVariant& value) {
  if (!value.IsText() || !tInnermost) return names.SetVariableValue(name, value);
  std::string text = value.Text();
  const TOrigin origin = tInnermost->Settle(text, names, name);
  names.SetVariableValue(name, std::move(text), origin);
}

}  // namespace Brantex
