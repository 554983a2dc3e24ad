#pragma once
#include <mutex>

#include "Core/Actions/Helpers.h"

namespace Brantex {

// A connection that lies in the project under a name and waits for its server in one thread. SetStopRequested comes from any thread and ends the
// waits of the running operation.
class INamedConnection : public IProjectObject {
 public:
  virtual void SetStopRequested(bool value) = 0;
};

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
  void SetName(const std::string& value);  // "Copy of " goes before a name that is taken; an empty one changes nothing
  void Register();
  void UnRegister();  // only the own connection: another one may bear the name by now
  bool IsRegistered() const;

  // Where the steps look for the connection. A list that runs as a copy has one of its own, so that copies side by side don't work on each other's
  // server. But a list that only connects does so for those who called it.
  std::shared_ptr<IProjectObjectService> ServiceOfSteps() const;
  // Hands that connection to `connect` and answers what it does. Without a name it is a try with one that no step can use.
  template <class T, class F>
  bool With(F connect) const {
    if (FName.empty()) return connect(std::make_shared<T>());
    TAcquiredObject<T> connection(ServiceOfSteps(), FName, T::kCategory);
    return connection ? connect(connection.Get()) : FailWith(FOwner, {"Connection object not found: " + FName});
  }

 private:
  bool IsUsedBy(const TMwAction& action) const;

  TMwAction& FOwner;
  const std::shared_ptr<INamedConnection> FConnection;
  std::string FName;
};

}  // namespace Brantex
