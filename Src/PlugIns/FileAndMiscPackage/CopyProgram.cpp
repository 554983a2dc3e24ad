#include "PlugIns/FileAndMiscPackage/CopyProgram.h"

#include "Core/Actions/ActionLog.h"

namespace Brantex {

void LogCopyProgram(TMwAction& action, const std::string& output) {
  constexpr std::string_view kWarning = "WARNING : ";
  if (output.find(kWarning) == output.npos) return action.LogInfo(output);
  std::string lines;
  const auto logLines = [&] {
    if (!lines.empty()) action.LogInfo(std::exchange(lines, {}));
  };
  for (const std::string& line : Text::SplitLines(output)) {
    if (!line.starts_with(kWarning)) {
      lines.append(lines.empty() ? "" : "\r\n").append(line);
      continue;
    }
    logLines();
    action.ActionLog().WarnOnce(line.substr(0, line.find(": ", kWarning.size())), line.substr(kWarning.size()));
  }
  logLines();
}

std::string NamedPartFor(const char* variable, const TFileSpec& folder) {
  return std::string(variable) + "=" + (folder.IsFound ? FileOps::NamedPartOf(folder.Path, folder.Named) : "");
}

}  // namespace Brantex
