#include "PlugIns/Internet/NamedConnection.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/ObjectDefineAction.h"
#include "Core/Actions/Stepping.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Utils/FileOps.h"
#include "Platform/Sockets.h"
#include "Platform/StopScope.h"
#include "Platform/TlsSocket.h"

namespace Brantex {

bool ConcernsOneFile(const std::exception& failure, INamedConnection& connection) {
  const auto* error = dynamic_cast<const EOSError*>(&failure);
  const bool isFull = error && (error->Code == ENOSPC || error->Code == EDQUOT);
  const bool isOfConnection = dynamic_cast<const ESocketError*>(&failure) || dynamic_cast<const EConnectionFailed*>(&failure) ||
                              dynamic_cast<const EBrokenOff*>(&failure);
  return !isFull && !isOfConnection && !dynamic_cast<const EStopped*>(&failure) && connection.IsConnected();
}

void TConnectionUser::SignalStop() {
  TMwAction::SignalStop();
  EndWaits();
}

void TConnectionUser::Terminate() {
  TMwAction::Terminate();
  EndWaits();
}

void TConnectionUser::EndWaits() {
  std::lock_guard lock(FUseLock);
  if (FUsed) FUsed->SetStopRequested(true);
}

void TConnectionUser::NoteSent(const std::string& file, const std::string& server, const std::string& path) {
  struct TSentFiles {
    std::mutex Lock;
    std::unordered_map<std::string, std::string> Sources;
  };
  if (!path.ends_with(FileOps::NameOf(file))) return;
  TSentFiles& sent = GetActionContext()->GetRunningList()->MemoryOf<TSentFiles>(*this);
  const std::string before = [&] {
    std::lock_guard lock(sent.Lock);
    return std::exchange(sent.Sources[server + "/" + path], file);
  }();
  if (!before.empty() && before != file) ActionLog().WarnOnce("replaced", "This replaces another file that the action has sent to " + path);
}

bool TConnectionUser::Use(const std::shared_ptr<INamedConnection>& connection, const std::function<bool()>& operation) {
  connection->SetStopRequested(false);
  {
    std::lock_guard lock(FUseLock);
    FUsed = connection;
  }
  TFinally leave([&] {
    std::lock_guard lock(FUseLock);
    FUsed = nullptr;
  });
  if (IsEnding()) EndWaits();  // it came before there was anything to end
  std::stop_callback stopped(GetActionContext()->GetStopToken(), [this] { EndWaits(); });
  return operation();
}

void TConnectionUser::Store(const TVariableName& variable, const TVariant& value) {
  if (!IsVariableDefined(variable)) throw Exception("Variable not defined : " + variable);
  SetVariable(variable, value);
}

const TClass& TConnectionUser::Class() {
  static const TClass& info = Describe<TConnectionUser, TMwAction>("TConnectionUser").Abstract();
  return info;
}

// ---- TConnectionPlace ------------------------------------------------------------------------------------------------------------------

void TConnectionPlace::SetName(const std::string& value) {
  if (value.empty()) return;
  std::string name = value;
  if (auto service = FOwner.GetProjectObjectService(); service && !IsObjectNameGiven(FOwner)) {
    while (!Text::Same(name, FName) && service->IsDuplicateObject(name, FConnection->GetCategory())) name.insert(0, "Copy of ");
  }
  FName = name;
  FConnection->SetName(name);
  Register();
}

void TConnectionPlace::Register() {
  if (auto service = FName.empty() ? nullptr : FOwner.GetProjectObjectService()) service->RegisterObject(FConnection);
}

void TConnectionPlace::UnRegister() {
  if (auto service = TMwProjectObjectServiceImpl::Of(FOwner.GetProject())) service->DropObject(FConnection);
}

}  // namespace Brantex
