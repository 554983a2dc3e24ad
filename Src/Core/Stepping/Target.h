#pragma once
#include <mutex>

#include "Core/Actions/Root.h"
#include "Core/Interfaces.h"
#include "Core/Stepping/TargetDependency.h"
#include "Core/Stepping/TargetParameters.h"

namespace Brantex {

// An action list: a tree of actions below a root that nobody sees, with parameters that the actions see first and the lists that must run
// before.
class TTarget : public TSerializableObject, public ITarget {
 public:
  CORVANE_CLASS(TTarget)
  // A stand-in of that ID for a branch of a parallel group, with variables of its own below the given ones.
  static std::shared_ptr<TTarget> CreatePseudoTarget(const std::string& targetID, const PVariableNameSpace& variableNameSpace);

  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Loaded() override;

  const std::string& GetID() const override { return FId; }
  void SetID(const std::string& value) override { FId = value; }
  const std::string& GetTargetID() const override { return FTargetID; }
  void SetTargetID(const std::string& value) override { FTargetID = value; }
  std::string GetListName() const override { return FName; }
  void SetListName(const std::string& value) override { FName = value; }
  std::shared_ptr<TRootAction> GetRootAction() const override { return FRootAction; }
  bool GetIsMain() const override { return FIsMain; }
  void SetIsMain(bool value) override { FIsMain = value; }
  bool ValidateActionList(const PApplicationInstance& instance, const std::shared_ptr<TMwActionValidateErrorList>& errorList) override;
  int GetRunInstance() const override { return FRunInstance; }
  void SetRunInstance(int value) override { FRunInstance = value; }
  void IncRunInstance() override { ++FRunInstance; }
  void Reset() override;
  bool GetIsPseudoActionList() const override { return FIsPseudo; }
  bool GetIsIncluded() const override { return FIsIncluded; }
  void SetIsIncluded(bool value) override { FIsIncluded = value; }
  // A copy for one run: the actions have new IDs and know their original ones. It keeps the new root alive. May be called from several
  // threads.
  PTarget Clone(const TSerializable& newRoot, const PVariableNameSpace& variableNameSpace) override;
  std::shared_ptr<ITargetDependencies> GetDependencies() const override { return FDependencies; }
  TTargetState GetStatus() const override { return FStatus; }
  void SetStatus(TTargetState value) override { FStatus = value; }
  int GetActionCount() const override;
  std::string GetParentID() const override { return FParentID; }
  void SetParentID(const std::string& value) override { FParentID = value; }
  std::string GetParentInstanceID() const override { return FParentInstanceID; }
  void SetParentInstanceID(const std::string& value) override { FParentInstanceID = value; }
  void ReloadAllCustomActionsFromPackageDefs() override;
  std::shared_ptr<ITargetParametersCollection> GetParameters() const override { return FParameters; }
  bool HasActions() const override;
  PAction FindActionByID(const std::string& actionID) const override;
  PAction FindActionByOriginalID(const std::string& actionID) const override;
  PAction FindActionByDescription(const std::string& description) const override;
  void GenerateNewID() override;
  void ResetLocalVariablesForDesignTime() override { FRootAction->ResetLocalVariablesForDesignTime(); }
  void Clear() override { FRootAction->RemoveChildren(); }
  void SetProject(const PProject& value) override;

 private:
  void SetParameters(const std::shared_ptr<TTargetParametersCollection>& value);

  std::string FTargetID, FName, FParentID, FParentInstanceID;
  std::shared_ptr<TRootAction> FRootAction;
  PAction FOldRoot;  // older files hold the root as a plain action
  std::shared_ptr<TTargetParametersCollection> FParameters;
  std::shared_ptr<ITargetDependencies> FDependencies;
  TSerializable FProxy;
  bool FIsMain = false, FIsPseudo = false, FIsIncluded = false;
  std::atomic<TTargetState> FStatus = TTargetState::asStopped;
  std::atomic<int> FRunInstance = 0;
  std::mutex FCloneLock;
};

class TTargetCollection : public TSerializableObject, public ITargetCollection {
 public:
  CORVANE_CLASS(TTargetCollection)
  static void RegisterTypes();  // all classes of an action list

  void GetChildren(const TSerializeChildProc& proc) override;  // the lists themselves, not their substitutes
  void AddChildObject(const TSerializable& child) override;    // a list named "Default" replaces the one there is and comes first

  void PushTarget(const PTarget& target) override;
  void PopTarget(const PTarget& target) override;
  int GetCount() const override { return int(FItems.size()); }
  PTarget AddNewActionList(const std::string& name) override;
  void Insert(const PTarget& value, int index) override;
  void RemoveActionList(const PTarget& value) override;
  PTarget GetListByIndex(int index) const override { return FItems.at(size_t(index)).Target; }
  PTarget GetListByName(const std::string& name) const override;
  PTarget GetListByTargetID(const std::string& id) const override;
  PTarget GetStartActionList() const override { return GetListByName("Default"); }
  void Swap(int index1, int index2) override { std::swap(FItems.at(size_t(index1)), FItems.at(size_t(index2))); }
  void Reset() override;
  void SetProject(const PProject& value) override;
  void FixUpIds() override;
  void Add(const PTarget& value) override { Insert(value, GetCount()); }

 private:
  // Found by the ID that the list had when it came, until FixUpIds.
  struct TItem {
    std::string ID;
    PTarget Target;
    std::vector<PTarget> Displaced;  // by substitutes, first the list itself
  };
  int IndexOf(const std::string& id) const;

  std::vector<TItem> FItems;
  std::weak_ptr<IMwProject> FProject;
};

}  // namespace Brantex
