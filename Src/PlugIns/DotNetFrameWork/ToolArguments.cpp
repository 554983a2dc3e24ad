#include "PlugIns/DotNetFrameWork/ToolArguments.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Platform/Format.h"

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

bool AddFullValues(TMwAction& action, TCommandLine& builder, TQuoted quoted, std::initializer_list<TToolValue> values) {
  return std::all_of(values.begin(), values.end(), [&](const TToolValue& value) {
    if (!value.IsPath) return AddValue(action, builder, quoted, value);
    std::string path;
    if (!TryExpandFullPath(action, value.Caption, value.Text, path, value.IsRequired)) return false;
    if (!path.empty()) builder.AddArgument(value.Name, path, quoted);
    return true;
  });
}

bool TryExpandFullPath(TMwAction& action, const std::string& caption, const std::string& value, std::string& path, bool isRequired) {
  if (!TryExpandPath(action, caption, value, path, isRequired)) return false;
  if (!path.empty() && path.find('"') == path.npos) path = TPathUtils::ExpandRelativePath(path);  // with quotes it is what the user would type
  return true;
}

void AddNameAndValue(TCommandLine& builder, const std::string& name, const std::string& value) {
  const bool canStandApart = name.find_first_of(" \t\r\n\"'") == name.npos && !value.empty();
  auto argument = canStandApart ? builder.AddArgument(name, value, qtDouble) : builder.AddArgument({}, name + value, qtDouble);
  argument->NameSep = "";
}

void AddSwitches(TCommandLine& builder, std::initializer_list<std::pair<bool, const char*>> switches) {
  for (const auto& [isSet, name] : switches) {
    if (isSet) builder.AddArgument(name, {}, qtNone);
  }
}

std::string AsHexadecimal(int exitCode) { return Format("$%.8x", {unsigned(exitCode)}); }

std::string ExpandWorkingFolder(TMwAction& action, const std::string& folder) {
  std::string path;
  if (TryExpandPath(action, "Working Directory", folder, path)) return path;
  action.LogWarning("Warning: working directory is blank");
  return {};
}

}  // namespace Brantex
