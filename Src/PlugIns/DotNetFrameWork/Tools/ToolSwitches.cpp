#include "PlugIns/DotNetFrameWork/Tools/ToolSwitches.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Platform/Format.h"

namespace Brantex {

bool TryExpandFullPath(TMwAction& action, const std::string& caption, const std::string& value, std::string& path, bool failIfBlank) {
  if (!TryExpandPath(action, caption, value, path, failIfBlank)) return false;
  if (!path.empty()) path = TPathUtils::ExpandRelativePath(path);
  return true;
}

void AddNameAndValue(TCommandLine& builder, const std::string& name, const std::string& value) {
  const bool canStandApart = name.find_first_of(" \t\r\n\"'") == name.npos && !value.empty();
  auto argument = canStandApart ? builder.AddArgument(name, value, qtDouble) : builder.AddArgument({}, name + value, qtDouble);
  argument->NameSep = "";
}

std::string AsHexadecimal(int exitCode) { return Format("$%.8x", {unsigned(exitCode)}); }

}  // namespace Brantex
