#pragma once
#include <functional>
#include <string>

// Failures that have no caller left to tell, such as a damaged log that was replaced, reach the host here.
namespace Brantex {

using TGlobalErrorReportingProcedure = std::function<void(const std::string& message)>;

// The host installs its procedure while it starts, before other threads run; none takes it away. It is called on any thread.
void AssignGlobalErrorReportingProcedure(TGlobalErrorReportingProcedure procedure);
void ReportGlobalError(const std::string& message);  // raises when no procedure is installed

// Adds a report on top of the user's crash report file, "corvane BugReport.txt" in the temporary folder. Never raises.
void WriteBugReportFile(const std::string& text);

}  // namespace Brantex
