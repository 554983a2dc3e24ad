#include "PlugIns/DotNetFrameWork/ToolArguments.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Platform/Format.h"

namespace Brantex {

bool AddValue(TMwAction& action, TCommandLine& builder, TQuoted quoted, const TToolValue& value) {
  std::string text;
  const auto need = value.IsRequired ? TMwAction::Required : TMwAction::MayBeEmpty;
  const bool isExpanded =
      value.IsPath ? action.Expand(value.Caption, TPathText(value.Text), text, need) : action.Expand(value.Caption, value.Text, text, need);
  if (isExpanded && !text.empty()) builder.AddArgument(value.Name, text, quoted);
  return isExpanded;
}

bool AddValues(TMwAction& action, TCommandLine& builder, TQuoted quoted, std::initializer_list<TToolValue> values) {
  return std::all_of(values.begin(), values.end(), [&](const TToolValue& value) { return AddValue(action, builder, quoted, value); });
}

bool AddFullValues(TMwAction& action, TCommandLine& builder, TQuoted quoted, std::initializer_list<TToolValue> values) {
  return std::all_of(values.begin(), values.end(), [&](const TToolValue& value) {
    if (!value.IsPath) return AddValue(action, builder, quoted, value);
    TFullPath path;
    if (!action.Expand(value.Caption, TPathText(value.Text), path, value.IsRequired ? TMwAction::Required : TMwAction::MayBeEmpty))
      return false;
    if (!path.empty()) builder.AddArgument(value.Name, path, quoted);
    return true;
  });
}

TFullPath TFullPath::Of(const TExpandedText& text) {
  std::string path = TextFor(TTextKind::Path, text);
  const bool isWhole = path.empty() || path.find('"') != path.npos;  // with quotes it is what the user would type
  return {isWhole ? std::move(path) : TPathUtils::ExpandRelativePath(path)};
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

std::string ExpandWorkingFolder(TMwAction& action, const TFolderName& folder) {
  std::string path;
  if (action.Expand("Working Directory", folder, path)) return path;
  action.LogWarning("Warning: working directory is blank");
  return {};
}

}  // namespace Brantex
