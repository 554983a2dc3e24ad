#pragma once
#include <mutex>

#include "Core/Actions/Helpers.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

// A connection that lies in the project under a name and waits for its server in one thread. SetStopRequested comes from any thread and ends the
// waits of the running operation.
class INamedConnection : public IProjectObject {
 public:
  virtual void SetStopRequested(bool value) = 0;
  virtual bool IsConnected() = 0;
};

// No other file would fare better: the server broke off one that it had begun to take, such as for a full disk, or its folders have no end.
struct EBrokenOff : Exception {
  using Exception::Exception;
};

// Of many files, one that can't be read or written doesn't keep the others. False for what concerns them all: a stop, a lost connection, a
// server that breaks off, a full disk here.
bool ConcernsOneFile(const std::exception& failure, INamedConnection& connection);

// Base of the actions that use such a connection: what ends them ends its waits.
class TConnectionUser : public TMwAction {
 public:
  CORVANE_CLASS(TConnectionUser)
  TConnectionUser() { SetCanTerminate(true); }
  void SignalStop() override;
  void Terminate() override;

 protected:
  bool Use(const std::shared_ptr<INamedConnection>& connection, const std::function<bool()>& operation);  // which the caller holds
  void Store(const TVariableName& variable, const TVariant& value);  // raises when there is no such variable
  // Warns when the action has sent another file of this name there, in whatever pass of a loop. A name that the project gives may be meant for each newer one.
  void NoteSent(const std::string& file, const std::string& server, const std::string& path);

 private:
  void EndWaits();

  std::mutex FUseLock;
  std::shared_ptr<INamedConnection> FUsed;
};

// The place in the project of the connection that an action brings along. It is there as soon as the action is, connected or not.
class TConnectionPlace {
 public:
  TConnectionPlace(TMwAction& owner, std::shared_ptr<INamedConnection> connection) : FOwner(owner), FConnection(std::move(connection)) {}

  const std::string& Name() const { return FName; }
  void SetName(
      const std::string& value);  // "Copy of " goes before a name that is taken, unless the file has it so; an empty one changes nothing
  void Register();
  void UnRegister();

  // Hands the connection to `connect` and answers what it does; the steps that follow mean this one. Without a name it is a try with one that no
  // step can use.
  template <class T, class F>
  bool With(F connect) const {
    if (FName.empty()) return connect(std::make_shared<T>());
    TMwProjectObjectServiceImpl::Of(FOwner.GetProject())->DefineObject(FConnection);
    TAcquiredObject<T> connection(FOwner.GetProjectObjectService(), FName, T::kCategory);
    return connect(connection.Get());
  }
  template <class T>
  void Disconnect() const {
    TMwProjectObjectList::AcquireObject(FConnection);  // another branch may use it
    TFinally release([&] { TMwProjectObjectList::ReleaseObject(FConnection); });
    std::static_pointer_cast<T>(FConnection)->Disconnect();
  }

 private:
  TMwAction& FOwner;
  const std::shared_ptr<INamedConnection> FConnection;
  std::string FName;
};

}  // namespace Brantex
