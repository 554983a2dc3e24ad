#pragma once
#include <set>

#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Custom/Context.h"
#include "Core/Actions/Custom/Types.h"

namespace Brantex {

class TMwUserOptionsObject;

// Base of the actions whose type a package of custom actions defines. An action is bound to its definition by its type ID, which gives it
// its properties and event scripts. Without a definition it keeps what is stored of it and fails when it runs. A descendant does the work,
// in the way in which the package implements it.
class TMwBaseUserAction : public TMwAction,
                          public ISerializeAs,
                          public ICustomPropertyObject,
                          public IMwCustomUserAction,
                          public IMwCustomActionEvents,
                          public IMwIteratorAction,
                          public IDecisionAction,
                          public IMwActionNeedsRuntimeReset,
                          public IActionRenameVariableReferences,
                          public TCustomActionValidation,
                          public TCustomActionTimeout {
 public:
  CORVANE_CLASS(TMwBaseUserAction)
  ~TMwBaseUserAction() override;
  void Init() override;
  void SetActionTypeID(const std::string& value) override;              // the same one again changes nothing
  const PMwUserActionDef& GetActionDef() const { return FDefinition; }  // null when there is none
  const std::shared_ptr<TPropertyStore>& GetPropertyStore() const { return FPropertyStore; }

  std::string GetActionName() const override { return InternalGetActionName(); }
  std::string InternalGetActionName() const override;
  std::string GetFormattedDescription() override;
  std::string GetLogTitleExpression(const std::string& title) override;
  std::string GetQuickHelpFilename() override { return FDefinition ? FDefinition->QuickHelpFilename : std::string(); }
  int GetHelpTopicID() override { return FDefinition ? FDefinition->HelpTopicID : -1; }
  std::string GetCopyRight() override;
  TMwActionType GetActionType() override;
  bool GetCanTimeout() override { return FCanTimeout; }
  bool GetTimedOut() override { return FTimedOut; }
  bool CanImpersonateUser() override { return Is(TMwUserActionBaseType::ExecuteProgramAction); }
  void GetPropertyAlias(TStrings& list) override;
  void GetPropertyHelp(TStrings& list) override;
  void GetHiddenProperties(TStrings& list) override;
  void GetReadOnlyProperties(TStrings& list) override;
  void GetNonSearchProperties(TStrings& list) override;
  void InitialiseScriptParams(TBuildScript& script) override;

  void Loaded() override;
  void Updated() override;
  bool Validate(TMwActionValidationError& error) override;
  void AddOptionsValidationError(const std::string& message, const std::shared_ptr<TMwOptionsObject>& options) override;
  void RenameVariableReference(const TStrings& renames) override;
  void StartAction(const std::shared_ptr<IMwActionContext>& context) override;
  bool Execute() override;
  void Terminate() override;
  std::string GetStatusText() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;

  std::string GetSerializeAs() const override;
  bool HasProperty(const std::string& name) const override;
  void UpdateProperty(const std::string& name, const std::string& value) override;
  void WriteProperties(ICustomPropertyWriter& writer) override;

  bool HasDefinition() const override { return FDefinition != nullptr; }
  void ReloadFromPackageDef() override;
  int GetBaseEventCount() override { return FBaseEventCount; }
  void ExitLoop() override { FLoop.ExitCalled = true; }
  bool IsLoopAction() override { return Is(TMwUserActionBaseType::IteratorAction); }
  std::string GetItem() const override { return FLoop.Item; }
  int GetItemsLeft() const override { return FLoop.Initialised && !FLoop.ResetChildren ? FLoop.Items->Count() - FLoop.Current : 0; }
  bool TestResult() override { return FDecision; }
  void Reset() override;

 protected:
  // What does the work: an object with the face that the kind of the action asks for. Null when it can't be had, which was logged then.
  virtual std::shared_ptr<TObject> GetWorkObject() = 0;
  virtual std::shared_ptr<TObject> GetDesignTimeObject() { return GetWorkObject(); }  // hears of loading and editing; may be null
  virtual std::string GetImplementationName() const { return "A script"; }
  virtual std::string GetExecutionFailure() const { return "Error executing action"; }  // what stands before the message
  virtual bool ValidatesInRuns() const { return false; }  // what its implementation refuses fails then before it begins
  virtual std::string GetValidationFailure() const { return "Error Validating action :"; }
  virtual void ActionDefChanged() {}  // another definition, or the same one of a package that was loaded again

  bool Is(TMwUserActionBaseType type) const { return FDefinition && FDefinition->BaseType == type; }
  void LogCustomProperties() override;
  using PContext = std::shared_ptr<TCustomActionContext>;
  void WithContext(const std::function<void(const PContext&)>& call);

  PMwUserActionDef FDefinition;
  std::shared_ptr<const TMwUserActionPackageDef> FPackage;
  bool FDecision = false, FTimedOut = false;

 private:
  struct TStoredValue {
    std::string Name, Text;
    TCustomPropType Type = TCustomPropType::ptString;
  };
  std::vector<TStoredValue> ValuesToStore();
  void SetStoredActionName(const std::string& value) { FStoredActionName = value; }
  void Bind();
  std::shared_ptr<TMwUserOptionsObject> PackageOptions() const;  // the settings that the package brings; null when there are none
  std::vector<std::string> Secrets() const;
  std::string WithoutSecrets(const std::string& text) const;

  bool ExecuteImplementation(const PContext& context);
  bool AskWhetherValid(TCustomActionContext& context);
  bool ValidateImplementation(TCustomActionContext& context, TMwActionValidationError& error);
  std::string WhyUseless(const TPropertyStore::TItem& item);  // in this run; empty when it has a value
  bool MayBegin(TCustomActionContext& context);

  bool RunProgram(ICustomExecuteAction& work, TCustomActionContext& context);
  bool RunProcess(ICustomExecuteAction& work, TCustomActionContext& context, TMwProcess& process, const TCustomProgramOptions& options);
  std::unique_ptr<TMwProcess> NewActionProcess();  // with the action's user, time limit, code page and terminate event

  bool RunIteration(ICustomIteratorAction& work, TCustomActionContext& context);
  void InitialiseIterator(ICustomIteratorAction& work, TCustomActionContext& context);
  void IterateNext(ICustomIteratorAction& work, TCustomActionContext& context);
  void SetVariableToCurrentValue(ICustomIteratorAction& work, TCustomActionContext& context);
  bool NoMoreIterations() const;
  bool FailLoop(const std::exception& reason, const std::string& whatFailed = {});

  TRunningImplementation FRunning;
  TCustomActionMail FMail;
  const std::shared_ptr<TPropertyStore> FPropertyStore = New<TPropertyStore>();
  std::vector<TStoredValue> FStoredValues;              // as they stand in the file, while there is no definition
  std::set<std::string, Text::LessNoCase> FHeldValues;  // that the file has; empty for a new action
  std::string FSerializeAs, FStoredActionName;
  int FBaseEventCount = 0;

  struct TLoop {
    std::shared_ptr<TStrings> Items;
    int Current = 0;   // from 1
    int Restarts = 0;  // by retries
    bool Initialised = false, ExitCalled = false, ResetChildren = false;
    std::string PendingError, Item;
  } FLoop;
};

}  // namespace Brantex
