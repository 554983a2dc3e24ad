#include "PlugIns/DotNetFrameWork/ToolArguments.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {

bool AddValue(TMwAction& action, TCommandLine& builder, TQuoted quoted, const TToolValue& value) {
  std::string text;
  const bool isExpanded = value.IsPath ? TryExpandPath(action, value.Caption, value.Text, text, value.IsRequired)
                                       : action.TryExpandExpression(value.Caption, value.Text, text, value.IsRequired);
  if (isExpanded && !text.empty()) builder.AddArgument(value.Name, text, quoted);
  return isExpanded;
}

bool AddValues(TMwAction& action, TCommandLine& builder, TQuoted quoted, std::initializer_list<TToolValue> values) {
  return std::all_of(values.begin(), values.end(), [&](const TToolValue& value) { return AddValue(action, builder, quoted, value); });
}

void AddSwitches(TCommandLine& builder, std::initializer_list<std::pair<bool, const char*>> switches) {
  for (const auto& [isSet, name] : switches) {
    if (isSet) builder.AddArgument(name, {}, qtNone);
  }
}

std::string ExpandWorkingFolder(TMwAction& action, const std::string& folder) {
  std::string path;
  if (TryExpandPath(action, "Working Directory", folder, path)) return path;
  action.LogWarning("Warning: working directory is blank");
  return {};
}

}  // namespace Brantex
