#pragma once
#include "Core/Init.h"
#include "Core/Interfaces.h"
#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Stepping/ProjectRunner.h"
#include "TestSupport.h"

// For tests: a whole run of a project that is written as a text, seen through its messages.
namespace Brantex::Test {

class TProjectRun : IMessageTarget {
 public:
  struct TLine {
    std::string Action;  // the title under which it was logged
    TStatusTag Tag;
    std::string Text;
  };

  // `actions` stands inside the root action of the list "Default", `more` (variables, further lists) inside the project.
  explicit TProjectRun(const std::string& actions, const std::string& more = {}) {
    InitCore();
    MainThread::Adopt();
    SetIsConsoleProcess(true);
    WriteAll(Folder.Path / "test.cvp5", "project\nbegin\nname = test\ntarget\nbegin\nname = Default\nrootaction\nbegin\n" + actions + "\nend\nend\n" + more + "\nend");
    TSerializationRegistry::ClassNotFoundProc = [](const std::string&) { return true; };
    Instance = NewApplicationInstance(false);
    Instance->LoadProject(Folder / "test.cvp5", TProjectLogMode::DontLoad);
    Instance->ResetVariables();
  }
  ~TProjectRun() override { Instance->CloseProject(); }

  // True when the run succeeded.
  bool Run() {
    auto dispatcher = TMessageDispatcherFactory::CreateDispatcher();
    dispatcher->SetTarget(this);
    dispatcher->SetChannel(Instance->GetActionMessageChannel());
    TProjectRunner runner;
    runner.SetProject(Instance, Instance->GetProject());
    if (Prepare) Prepare(runner);
    runner.Run();
    runner.WaitForCompletion();
    Instance->GetActionMessageChannel()->Flush();
    dispatcher->SetChannel(nullptr);
    dispatcher->SetTarget(nullptr);
    return runner.GetRunResult();
  }

  std::string Variable(const std::string& name) { return Instance->GetProject()->GetVariables()->GetVariableValue(name).ToText(); }
  // The texts logged with a tag, one below the other.
  std::string Logged(TStatusTag tag) const {
    std::string out;
    for (const TLine& line : Lines) {
      if (line.Tag == tag) out += (out.empty() ? "" : "\n") + line.Text;
    }
    return out;
  }

  TTempDir Folder;  // holds the project: %PROJECTDIR%
  PApplicationInstance Instance;
  std::function<void(TProjectRunner&)> Prepare;
  std::vector<std::string> Titles;  // of the actions, as they started
  std::vector<TLine> Lines;

 private:
  void HandleMessage(const IMessage& message) override {
    if (auto start = message.As<TCoreActionStartMessage>()) {
      Titles.push_back(start->ActionLogTitle);
      FTitles[start->ActionInstanceID()] = start->ActionLogTitle;
    } else if (auto line = message.As<TCoreActionStatusMessage>()) {
      Lines.push_back({FTitles[line->ActionInstanceID()], line->Status, line->MessageText});
    }
  }
  std::map<std::string, std::string> FTitles;
};

}  // namespace Brantex::Test
