#include "Hosts/Editor/Run.h"

#include "Core/Application.h"
#include "Core/Messaging/Messages.h"

namespace Brantex {

TEditorRun::TEditorRun(IMessageTarget& target) : FTarget(target) { FDispatcher->SetTarget(this); }

TEditorRun::~TEditorRun() {
  FDispatcher->SetTarget(nullptr);
  if (FRunner) FRunner->Shutdown();
}

void TEditorRun::Start(const std::string& text, const std::string& fileName) {
  PApplicationInstance instance = NewApplicationInstance(true);
  const auto load = [&](TProjectLogMode log) { LoadWithAllTypes(*instance, [&] { instance->LoadProjectText(text, fileName, log); }); };
  try {
    load(TProjectLogMode::UseConfig);
  } catch (const EMwProjectLoadException&) {
    throw;
  } catch (const Exception&) {  // the log can't be written beside the project
    instance = NewApplicationInstance(true);
    load(TProjectLogMode::UseTemp);
  }
  instance->SetIsInteractive(true);
  instance->ResetVariables();
  for (const char* name : {"ISAUTORUN", "ISCONSOLE"}) instance->GetProject()->GetVariables()->SetVariableValue(name, false);
  instance->GetProject()->GetVariables()->SetVariableValue("ISINTERACTIVE", true);
  FCompleted = FStopped = false;
  FRunner = std::make_unique<TProjectRunner>();
  FRunner->OnCompleted = [this](TProjectRunner&) { FCompleted = true; };
  FRunner->SetProject(instance, instance->GetProject());
  FRunner->GetProjectTask()->EnableBreakPoints = false;
  FDispatcher->SetChannel(instance->GetActionMessageChannel());
  FInstance = instance;
  FRunner->Run();
}

void TEditorRun::Stop() {
  if (!FRunner) return;
  std::exchange(FStopped, true) ? FRunner->Terminate() : FRunner->Stop();
}

void TEditorRun::HandleMessage(const IMessage& message) {
  auto keep = [&]<class T>(const T* record) {
    if (!record) return;
    auto copy = std::make_unique<TMessageWrapper<T>>(T(*record));
    std::lock_guard lock(FLock);
    FWaiting.push_back(std::move(copy));
  };
  keep(message.As<TCoreActionStartMessage>());
  keep(message.As<TCoreActionEndMessage>());
  keep(message.As<TCoreActionStatusMessage>());
  keep(message.As<TCoreActionProgressMessage>());
}

void TEditorRun::Deliver() {
  decltype(FWaiting) messages;
  {
    std::lock_guard lock(FLock);
    messages.swap(FWaiting);
  }
  for (const auto& message : messages) FTarget.HandleMessage(*message);
}

bool TEditorRun::Pump() {
  if (!FInstance) return false;
  Deliver();
  std::string error;
  try {
    FRunner->Pump();
  } catch (const std::exception& e) {
    error = e.what();
  }
  if (!FCompleted && error.empty()) return false;
  Result = error.empty() && FRunner->GetRunResult();
  Interrupted = FRunner->GetOutcome().Interrupted;
  const TFailedAction& failed = FRunner->GetOutcome().Failed;
  Errors = error.empty() ? failed.Text : error;
  FailedAction = InstanceID(failed.ID, failed.Instance);
  End();
  return true;
}

// The log is open to other programs again.
void TEditorRun::End() {
  PApplicationInstance instance = std::exchange(FInstance, nullptr);
  instance->GetActionMessageChannel()->Flush();
  Deliver();
  try {
    if (!instance->GetProjectFileName().empty()) KeepValues(*instance);
  } catch (const std::exception& e) {
    Errors += e.what();
  }
  FDispatcher->SetChannel(nullptr);
  FRunner.reset();
  instance->CloseProject();
}

}  // namespace Brantex
