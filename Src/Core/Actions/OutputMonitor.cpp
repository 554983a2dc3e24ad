#include "Core/Actions/OutputMonitor.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/Helpers.h"
#include "Core/Utils/RegularExpressions.h"

namespace Brantex {

struct TMwActionOutputMonitor::TState {
  int MatchCount = 0;
  std::string MatchedOutput, ExpandedMatchString, Error;
  std::optional<TRegularExpression> Pattern;
  bool TerminateFailed = false;

  void Build(const TMwActionOutputMonitor& monitor, const std::string& expanded);
  bool ExamineLine(const TMwActionOutputMonitor& monitor, TMwAction& action, const std::string& line, TStatusTag& status);
  void Terminate(TMwAction& action, const std::string& line);
};

void TMwActionOutputMonitor::TState::Build(const TMwActionOutputMonitor& monitor, const std::string& expanded) {
  ExpandedMatchString = expanded;
  std::string pattern = monitor.MatchMode == TMonitorMatchMode::mmRegex
                            ? expanded
                            : RegEx::Escape(expanded, monitor.MatchMode == TMonitorMatchMode::mmWildcard);
  if (monitor.WholeWords && monitor.MatchMode != TMonitorMatchMode::mmRegex) pattern = "\\b" + pattern + "\\b";
  RegExOptions options{RegExOption::Compiled};
  if (!monitor.CaseSensitive) options.Include(RegExOption::IgnoreCase);
  Pattern.emplace(pattern, options);
}

void TMwActionOutputMonitor::TState::Terminate(TMwAction& action, const std::string& line) {
  action.ActionLog().SuspendMonitoring();
  TFinally resume([&] { action.ActionLog().ResumeMonitoring(); });
  action.LogError(line);
  if (action.GetCanTerminate()) {
    action.Terminate();
  } else {
    action.LogError("Output Monitor Error : Cannot terminate this action.");
    TerminateFailed = true;
  }
}

// True hides the line.
bool TMwActionOutputMonitor::TState::ExamineLine(const TMwActionOutputMonitor& monitor, TMwAction& action, const std::string& line,
                                                 TStatusTag& status) {
  using enum TMonitorBehaviour;
  if (line.empty()) return false;
  auto matches = Pattern->Matches(line);
  if (matches.empty()) {
    if (monitor.Behaviour == mbFailIfNotFound) status = TStatusTag::Error;
    if (monitor.Behaviour == mbSucceedIfNotFound) status = TStatusTag::Success;
    return monitor.Behaviour == mbSuppressNonMatching;
  }
  MatchCount += int(matches.size());
  auto found = [&](const TMatch& match) { return monitor.MatchMode == TMonitorMatchMode::mmRegex ? match.Value() : line; };
  switch (monitor.Behaviour) {
    case mbFailIfFound:
    case mbSucceedIfNotFound: status = TStatusTag::Error; break;
    case mbFailIfNotFound:
    case mbSucceedIfFound: status = TStatusTag::Success; break;
    case mbSuppress: return true;
    case mbSuppressNonMatching: break;
    case mbTerminateIfFound:
      if (TerminateFailed) {
        status = TStatusTag::Error;
        break;
      }
      Terminate(action, line);
      return true;
    case mbFirstMatchToVariable:
      if (MatchedOutput.empty()) MatchedOutput = found(matches.front());
      break;
    case mbLastMatchToVariable: MatchedOutput = found(matches.back()); break;
    case mbAllMatchesToVariable:
      for (const TMatch& match : matches) {
        if (!MatchedOutput.empty()) MatchedOutput += "\r\n";
        MatchedOutput += found(match);
        if (monitor.MatchMode != TMonitorMatchMode::mmRegex) break;
      }
      break;
    case mbMatchCountToVariable: MatchedOutput = std::to_string(MatchCount); break;
  }
  return false;
}

void TMwActionOutputMonitor::Reset() {
  bool terminateFailed = FState && FState->TerminateFailed;
  FState = std::make_shared<TState>();
  FState->TerminateFailed = terminateFailed;
}

bool TMwActionOutputMonitor::MonitorOutput(TMwAction& action, std::string& message, TStatusTag& status) {
  status = TStatusTag::Information;
  if (!FState) Reset();
  if (!FState->Error.empty()) return false;
  try {
    std::string expanded = action.Expand(MatchString);
    const size_t end = expanded.find_last_not_of("\r\n");
    if (end != expanded.npos) expanded.erase(end + 1);  // the break of a text between beginscript and endscript, which no line has
    if (!FState->Pattern || expanded != FState->ExpandedMatchString) FState->Build(*this, expanded);
    if (message.find("\r\n") == message.npos) return FState->ExamineLine(*this, action, message, status);
    std::string kept;
    for (const std::string& line : Text::SplitLines(message)) {
      if (!FState->ExamineLine(*this, action, line, status)) kept += line + "\r\n";
    }
    if (kept.empty()) return true;
    message = kept;
  } catch (const std::exception& e) {
    FState->Error = e.what();
  }
  return false;
}

bool TMwActionOutputMonitor::GetResult(bool actionResult, TMwAction& action) {
  using enum TMonitorBehaviour;
  if (!FState) Reset();
  action.ActionLog().SuspendMonitoring();
  TFinally resume([&] { action.ActionLog().ResumeMonitoring(); });
  if (!FState->Error.empty()) {
    action.LogError("Output Monitor : An error occurred while monitoring output : " + FState->Error);
    return false;
  }
  const std::string quoted = "\"" + MatchString + "\"", count = std::to_string(FState->MatchCount);
  bool found = FState->MatchCount > 0;
  if (Behaviour == mbFailIfFound && found) return action.LogError("Output Monitor : Failing because " + quoted + " found."), false;
  if (Behaviour == mbFailIfNotFound && !found) return action.LogError("Output Monitor : Failing because " + quoted + " not found."), false;
  if (Behaviour == mbSucceedIfFound && found) return action.LogSuccess("Output Monitor : Succeeding because " + quoted + " found"), true;
  if (Behaviour == mbSucceedIfNotFound && !found)
    return action.LogSuccess("Output Monitor : Succeeding because " + quoted + " not found"), true;
  if (Behaviour == mbTerminateIfFound && found) {
    action.LogError(FState->TerminateFailed ? "Output Monitor : Failing because " + quoted + " found. Unable to terminate action."
                                            : "Output Monitor : Terminated because " + quoted + " found.");
    return false;
  }
  auto write = [&](const TVariant& value, const std::string& what) {
    if (!action.IsVariableDefined(VariableName)) return action.WarnIfUndefined(VariableName);
    action.LogInfo("Output Monitor : " + what + " written to variable " + VariableName);
    action.SetVariable(VariableName, value);
  };
  if (Behaviour == mbMatchCountToVariable) write(FState->MatchCount, count + " matches for " + quoted + ". Count");
  else if (!found) return actionResult;
  else if (Behaviour == mbAllMatchesToVariable) write(FState->MatchedOutput, count + " matches for " + quoted);
  else if (Behaviour == mbFirstMatchToVariable || Behaviour == mbLastMatchToVariable)
    write(FState->MatchedOutput, "Matching string for " + quoted);
  return actionResult;
}

// clang-format off
const TClass& TMwActionOutputMonitor::Class() {
  static const TClass& info = Describe<TMwActionOutputMonitor, TSerializableObject>("TMwActionOutputMonitor")
      .StoredAs("action.outputmonitor")
      .Published<&TMwActionOutputMonitor::MatchString>("MatchString").Caption("Text").Help("What to look for in each line that the action says")
      .Published<&TMwActionOutputMonitor::MatchMode>("MatchMode").Default(TMonitorMatchMode::mmString).Caption("What that text is")
      .Published<&TMwActionOutputMonitor::CaseSensitive>("CaseSensitive").Default(false).Caption("Capital letters must match")
      .Published<&TMwActionOutputMonitor::WholeWords>("WholeWords").Default(false).Caption("Only whole words count")
          .Help("A regular expression says so itself").Needs("matchmode!=mmRegex")
      .Published<&TMwActionOutputMonitor::Behaviour>("Behaviour").Default(TMonitorBehaviour::mbFailIfFound).Caption("What follows from a match")
      .Published<&TMwActionOutputMonitor::VariableName>("VariableName").Caption("Variable")
          .Help("Gets the matches or their number. Of a regular expression the whole match counts, not a group in it: (?<=Version )[0-9.]+ takes the number alone. Where nothing matches it keeps the value that it has; only their number becomes 0.");
  return info;
}

}  // namespace Brantex
