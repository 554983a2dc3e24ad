#pragma once
#include "Core/Libraries/YAML/Classes.h"
#include "Hosts/Console/Runs.h"

namespace Brantex {

std::shared_ptr<TYAMLMapping> AsJson(const TProjectRun& run);  // what programs and the page read of it
std::string InOneLine(const TYAMLValue& json);

// One file without network that shows all runs to somebody: when they succeeded, each with its time, length, result and reason. Raises EExit.
void WriteHistoryPage(const std::vector<TProjectRun>& runs, const std::string& project, const std::string& fileName);

}  // namespace Brantex
