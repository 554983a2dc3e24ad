#pragma once
#include <mutex>

#include "Core/Interfaces.h"
#include "Core/Project/Root.h"
#include "Core/Project/TargetDependency.h"
#include "Core/Project/TargetParameters.h"

namespace Brantex {

// An action list: a tree of actions below a root that nobody sees, with parameters that the actions see first and the lists that must run
// before.
class TTarget : public TSerializableObject {
 public:
  CORVANE_CLASS(TTarget)
  // A stand-in of that ID for a branch of a parallel group, with variables of its own below the given ones.
  static std::shared_ptr<TTarget> CreatePseudoTarget(const std::string& targetID, const PVariableNameSpace& variableNameSpace);

  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Loaded() override;

  const std::string& GetID() const { return FId; }  // the object ID: tells a clone from its source
  void SetID(const std::string& value) { FId = value; }
  const std::string& GetTargetID() const { return FTargetID; }  // by which calls and dependencies name the list
  void SetTargetID(const std::string& value) { FTargetID = value; }
  std::string GetListName() const { return FName; }
  void SetListName(const std::string& value) { FName = value; }
  std::shared_ptr<TRootAction> GetRootAction() const { return FRootAction; }
  bool GetIsMain() const { return FIsMain; }
  void SetIsMain(bool value) { FIsMain = value; }
  bool ValidateActionList(const PApplicationInstance& instance, const std::shared_ptr<TMwActionValidateErrorList>& errorList);
  int GetRunInstance() const { return FRunInstance; }
  void SetRunInstance(int value) { FRunInstance = value; }
  void IncRunInstance() { ++FRunInstance; }
  void Reset();
  bool GetIsPseudoActionList() const { return FIsPseudo; }
  bool GetIsIncluded() const { return FIsIncluded; }
  void SetIsIncluded(bool value) { FIsIncluded = value; }
  // A copy for one run: the actions have new IDs and know their original ones. It keeps the new root alive. May be called from several
  // threads.
  PTarget Clone(const TSerializable& newRoot, const PVariableNameSpace& variableNameSpace);
  std::shared_ptr<TTargetDependencies> GetDependencies() const { return FDependencies; }
  TTargetState GetStatus() const { return FStatus; }
  void SetStatus(TTargetState value) { FStatus = value; }
  int GetActionCount() const;
  const std::string& GetGivenValues() const { return FGivenValues; }  // by its present call, as they are written there
  void SetGivenValues(const std::string& value) { FGivenValues = value; }
  std::string GetParentID() const { return FParentID; }
  void SetParentID(const std::string& value) { FParentID = value; }
  std::string GetParentInstanceID() const { return FParentInstanceID; }
  void SetParentInstanceID(const std::string& value) { FParentInstanceID = value; }
  void ReloadAllCustomActionsFromPackageDefs();
  std::shared_ptr<TTargetParametersCollection> GetParameters() const { return FParameters; }
  bool HasActions() const;
  PAction FindActionByID(const std::string& actionID) const;
  PAction FindActionByOriginalID(const std::string& actionID) const;
  PAction FindActionByDescription(const std::string& description) const;
  void GenerateNewID();
  void ResetLocalVariablesForDesignTime() { FRootAction->ResetLocalVariablesForDesignTime(); }
  void Clear() { FRootAction->RemoveChildren(); }
  void SetProject(const PProject& value);

 private:
  void SetParameters(const std::shared_ptr<TTargetParametersCollection>& value);

  std::string FTargetID, FName, FParentID, FParentInstanceID, FGivenValues;
  std::shared_ptr<TRootAction> FRootAction;
  PAction FOldRoot;  // older files hold the root as a plain action
  std::shared_ptr<TTargetParametersCollection> FParameters;
  std::shared_ptr<TTargetDependencies> FDependencies;
  TSerializable FProxy;
  bool FIsMain = false, FIsPseudo = false, FIsIncluded = false;
  std::atomic<TTargetState> FStatus = TTargetState::asStopped;
  std::atomic<int> FRunInstance = 0;
  std::mutex FCloneLock;
};

// The project's action lists in the user's order; the one named "Default" comes first and is the main list.
class TTargetCollection : public TSerializableObject {
 public:
  CORVANE_CLASS(TTargetCollection)
  static void RegisterTypes();  // all classes of an action list

  void GetChildren(const TSerializeChildProc& proc) override;  // the lists themselves, not their substitutes
  void AddChildObject(const TSerializable& child) override;    // a list named "Default" replaces the one there is and comes first

  void PushTarget(const PTarget& target);  // puts a substitute in the place of the list with its target ID
  void PopTarget(const PTarget& target);
  int GetCount() const { return int(FItems.size()); }
  PTarget AddNewActionList(const std::string& name);  // raises when the name is taken
  void Insert(const PTarget& value, int index);
  void RemoveActionList(const PTarget& value);
  PTarget GetListByIndex(int index) const { return FItems.at(size_t(index)).Target; }
  PTarget GetListByName(const std::string& name) const;
  PTarget GetListByTargetID(const std::string& id) const;
  PTarget GetStartActionList() const { return GetListByName("Default"); }
  void Swap(int index1, int index2) { std::swap(FItems.at(size_t(index1)), FItems.at(size_t(index2))); }
  void Reset();
  void SetProject(const PProject& value);
  void FixUpIds();
  void Add(const PTarget& value) { Insert(value, GetCount()); }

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
