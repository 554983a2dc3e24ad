#include "Core/Variables/ScriptValues.h"

namespace Brantex {
namespace {

thread_local TScriptTexts* tInnermost = nullptr;

bool MayBeExpression(const TVariant& value) {
  return value.IsText() && (value.Text().find('%') != std::string::npos || value.Text().find("$(") != std::string::npos);
}

uint64_t HashOf(const TVariant& value) { return std::hash<std::string>()(value.Text()); }

}  // namespace

TScriptTexts::TScriptTexts() : FOuter(std::exchange(tInnermost, this)) {}

TScriptTexts::~TScriptTexts() { tInnermost = FOuter; }

void TScriptTexts::Keep(const TVariant& value) {
  if (tInnermost && MayBeExpression(value)) tInnermost->FTexts.insert(HashOf(value));
}

bool TScriptTexts::Has(const TVariant& value) { return tInnermost && MayBeExpression(value) && tInnermost->FTexts.contains(HashOf(value)); }

TVariant GetForScript(IVariableNameSpace& names, const std::string& name) {
  const TVariant value = names.GetVariableValue(name);
  const PVariable variable = names.ResolveVariable(name);
  if (variable && variable->GetIsLiteral()) TScriptTexts::Keep(value);
  return value;
}

void SetFromScript(IVariableNameSpace& names, const std::string& name, const TVariant& value) {
  names.SetVariableValue(name, value, TScriptTexts::Has(value));
}

}  // namespace Brantex
