#pragma once
#include "Core/Actions/Validation.h"
#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Stepping/ProjectRunner.h"

// For tests: whole projects that are written as a few indented lines, run as a host runs them.
namespace Brantex::Test {

// "property: text" for each.
inline std::vector<std::string> TextsOf(const std::vector<TActionProblem>& problems) {
  std::vector<std::string> texts;
  for (const TActionProblem& problem : problems) texts.push_back(problem.ToText());
  return texts;
}

// A stored object for each line, below the one that is indented less: "type name=value name="a value\nof two lines"". Objects of the first level
// belong to the project; actions on that level are those of the list "Default".
class TProjectText {
 public:
  static std::string From(const std::string& text) { return TProjectText(text).Write(); }

 private:
  explicit TProjectText(const std::string& text) {
    for (const std::string& line : Text::SplitLines(text)) {
      if (!Text::IsBlank(line)) FLines.push_back(line);
    }
  }
  static bool IsAction(const std::string& line) {
    const std::string type(Text::Split(Text::Trim(line), ' ')[0]);
    std::string id;
    const TClass* known = TSerializationRegistry::FindClass(type, id);
    return known ? known->IsA(TMwAction::Class()) : type.starts_with("action") || type.ends_with("action");
  }
  static size_t Indent(const std::string& line) { return line.find_first_not_of(' '); }

  std::string Write() {
    std::string lists, actions;
    while (FAt < FLines.size()) {
      const bool isAction = IsAction(FLines[FAt]);
      (isAction ? actions : lists) += WriteObject();
    }
    return "project\nbegin\nname = Test\ntarget\nbegin\nname = Default\nrootaction\nbegin\n" + actions + "end\nend\n" + lists + "end\n";
  }

  std::string WriteObject() {
    const std::string line = FLines[FAt++];
    const size_t indent = Indent(line);
    size_t at = std::min(line.find(' ', indent), line.size());
    const std::string type = line.substr(indent, at - indent);
    std::string out = type + "\nbegin\n";
    while ((at = line.find_first_not_of(' ', at)) != line.npos) {
      const size_t equals = line.find('=', at);
      if (equals == line.npos) throw Exception("There is no value in: " + line);
      const bool quoted = line[equals + 1] == '"';
      const size_t begin = equals + 1 + quoted, end = std::min(line.find(quoted ? '"' : ' ', begin), line.size());
      out += line.substr(at, equals - at) + " = " + Value(line.substr(begin, end - begin)) + "\n";
      at = end + quoted;
    }
    std::string children, actions;
    while (FAt < FLines.size() && Indent(FLines[FAt]) > indent) {
      const bool isListAction = type == "target" && IsAction(FLines[FAt]);
      (isListAction ? actions : children) += WriteObject();
    }
    if (!actions.empty()) actions = "rootaction\nbegin\n" + actions + "end\n";
    return out + children + actions + "end\n";
  }

  static std::string Value(std::string value) {
    for (const char* c : {"+", "=", ">"}) value = Text::Replace(value, c, std::string("\\") + c);
    value = Text::Replace(value, "\\q", "\\\"");  // a quote mark
    return "\"" + Text::Replace(value, "\\n", "\" +\n\"") + "\"";
  }

  std::vector<std::string> FLines;
  size_t FAt = 0;
};

// The log of a run as text: "> title" for each action that starts, then its lines; those of an error begin with "! ", those of a warning with "? ".
class TRunLog final : public IMessageTarget {
 public:
  void HandleMessage(const IMessage& message) override {
    if (auto start = message.As<TCoreActionStartMessage>()) Add("> ", start->ActionLogTitle);
    if (auto line = message.As<TCoreActionStatusMessage>()) {
      Add(line->Status == TStatusTag::Error ? "! " : line->Status == TStatusTag::Warning ? "? " : "", line->MessageText);
    }
    if (auto title = message.As<TCoreActionSetLogTitleMessage>()) Add("# ", title->LogTitle);
    if (!ShowsGroups) return;
    if (auto group = message.As<TCoreActionStartMessageGroupMessage>()) Add("[ ", group->MessageGroupName);
    if (message.As<TCoreActionEndMessageGroupMessage>()) Add("]", "");
  }
  std::string Text;
  bool ShowsGroups = false;

 private:
  void Add(const char* mark, const std::string& text) { Text += mark + text + "\n"; }
};

struct TProjectRunTest : ::testing::Test {
  TProjectRunTest() {
    MainThread::Adopt();
    SetIsConsoleProcess(true);
    InitCore();
  }

  PApplicationInstance Open(const std::string& text, const std::string& fileName = "project.cvp5") {
    WriteAll(Folder / fileName, TProjectText::From(text));
    Instance = NewApplicationInstance(false);
    Instance->LoadProject(Folder / fileName, TProjectLogMode::DontLoad);
    Instance->ResetVariables();
    return Instance;
  }
  // Runs the list "Default" and gives the log, with "ok" or "failed" behind it. `meanwhile` is called on the host's thread after the start.
  std::string Run(const std::string& text, const std::function<void(TProjectRunner&)>& meanwhile = {}) {
    Open(text);
    return RunAgain(meanwhile);
  }
  std::string RunAgain(const std::function<void(TProjectRunner&)>& meanwhile = {}) {
    TRunLog log;
    log.ShowsGroups = ShowsGroups;
    auto dispatcher = TMessageDispatcherFactory::CreateDispatcher();
    dispatcher->SetTarget(&log);
    dispatcher->SetChannel(Instance->GetActionMessageChannel());
    TProjectRunner runner;
    runner.SetProject(Instance, Instance->GetProject());
    runner.Run();
    if (meanwhile) meanwhile(runner);
    runner.WaitForCompletion();
    Instance->GetActionMessageChannel()->Flush();
    dispatcher->SetChannel(nullptr);
    dispatcher->SetTarget(nullptr);
    return log.Text + (runner.GetRunResult() ? "ok" : "failed");
  }
  // For `meanwhile`: until an action runs that can be ended.
  static void AwaitAction(TProjectRunner& runner) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (!runner.GetState().CanTerminateAction && std::chrono::steady_clock::now() < limit) runner.Pump(5);
    EXPECT_TRUE(runner.GetState().CanTerminateAction);
  }
  std::string Variable(const std::string& name) { return Instance->GetProject()->GetVariables()->GetVariableValue(name).ToText(); }

  TTempDir Folder;
  PApplicationInstance Instance;
  bool ShowsGroups = false;  // in the log of a run
};

}  // namespace Brantex::Test
