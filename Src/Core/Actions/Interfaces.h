#pragma once
#include <functional>
#include <stop_token>

#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"

// The context in which an action runs, and the faces that only some actions have (ask with Supports<...>).
namespace Brantex {

class IStepper;
class TActionMail;
class TTargetDependencyChain;
class TTargetsRunning;
class TMwAction;
class TMwOptionsObject;
using PAction = std::shared_ptr<TMwAction>;

// What an action sees of its run; the target runner answers it. Posting may wait while too much is queued.
class IMwActionContext {
 public:
  virtual ~IMwActionContext() = default;
  virtual void SendProgress(TMwAction& action, const std::string& text, int percent) = 0;
  virtual void SendMessage(TMwAction& action, const std::string& text,
                           TStatusTag tag) = 0;  // one log line, past the action's monitors and scripts
  virtual void SendMetricInt(TMwAction& action, const std::string& category, const std::string& metric, int value, bool singleton) = 0;
  virtual void SendMetricString(TMwAction& action, const std::string& category, const std::string& metric, const std::string& value,
                                bool singleton) = 0;
  virtual void SendActionGroupEndMessage(TMwAction& action, bool result) = 0;
  virtual void SendActionPausingMessage(TMwAction& action) = 0;
  virtual void SendActionContinuingMessage(TMwAction& action) = 0;
  virtual void SendSetLogTitleMessage(const std::string& title) = 0;
  virtual void SendSetActionLogTitleMessage(TMwAction& action, const std::string& title) = 0;
  virtual void SendExportLogMessage() = 0;
  virtual void SendStartMessageGroup(TMwAction& action, const std::string& name, TMessageGroupType groupType, TStatusTag tag) = 0;
  virtual void SendEndMessageGroup(TMwAction& action, TStatusTag tag) = 0;
  void LogInfo(TMwAction& action, const std::string& text) { SendMessage(action, text, TStatusTag::Information); }
  void LogSuccess(TMwAction& action, const std::string& text) { SendMessage(action, text, TStatusTag::Success); }
  void LogWarning(TMwAction& action, const std::string& text) { SendMessage(action, text, TStatusTag::Warning); }
  void LogError(TMwAction& action, const std::string& text) { SendMessage(action, text, TStatusTag::Error); }
  void LogDebug(TMwAction& action, const std::string& text) { SendMessage(action, text, TStatusTag::Debug); }
  virtual PProject GetProject() = 0;
  virtual PApplicationInstance GetApplicationInstance() = 0;
  virtual TActionMail& GetActionMail() = 0;  // that of the whole run
  virtual std::shared_ptr<TTargetDependencyChain> GetDependencyChain() = 0;
  virtual std::shared_ptr<IStepper> GetStepper() = 0;
  virtual std::shared_ptr<TTargetsRunning> GetRunningList() = 0;
  virtual bool GetEnableBreakPoints() = 0;
  // Runs the action's event script of that name; its parameter values stand on the script before and, but for "Action", after.
  // False when it failed; the result is the error text then.
  virtual bool ExecuteScript(TMwAction& action, const std::string& scriptName, TVariant& result) = 0;
  virtual void Synchronize(const std::function<void()>& method) = 0;  // on the host's thread; returns after it
  virtual std::string GetCurrentActionListID() = 0;                   // the list's object ID
  virtual bool GetIsAsync() = 0;
  virtual void LockObject(const std::string& id) = 0;
  virtual void UnLockObject(const std::string& id) = 0;
  virtual PTarget GetCurrentActionList() = 0;
  virtual bool GetBuildStoppedResult() = 0;
  virtual bool GetBuildStopped() = 0;
  virtual bool GetExceptionOccurred() = 0;
  virtual int GetCallDepth() = 0;
  virtual void SetCallDepth(int depth) = 0;
  // Requested when the run is stopped; every wait of an action ends on it or on the action's own events.
  virtual std::stop_token GetStopToken() = 0;
};

// ---- Optional faces of an action -------------------------------------------------------------------------------------------------------

class IMwActionNeedsRuntimeReset {  // keeps run-time state that a new pass must not see
 public:
  virtual ~IMwActionNeedsRuntimeReset() = default;
  virtual void Reset() = 0;
};

class IDecisionAction {  // what an Else after it goes by
 public:
  virtual ~IDecisionAction() = default;
  virtual bool TestResult() = 0;
};

class IMwTimeoutAction {
 public:
  virtual ~IMwTimeoutAction() = default;
  virtual bool GetEnableTimeout() = 0;
  virtual void SetEnableTimeout(bool value) = 0;
  virtual uint32_t GetTimeoutLength() = 0;  // minutes
  virtual void SetTimeoutLength(uint32_t value) = 0;
};

class IMwIteratorAction {  // a loop: the target of Exit Loop
 public:
  virtual ~IMwIteratorAction() = default;
  virtual void ExitLoop() = 0;
  virtual bool IsLoopAction() = 0;
  virtual std::string GetItem() const { return {}; }  // of the present pass; none where passes only count or wait
  virtual int GetItemsLeft() const { return 0; }      // behind the present one, where it knows them; 0 when it isn't in a pass
};

// What the runner tells and asks the parts of a Try block.
class IMwCatchAction {
 public:
  virtual ~IMwCatchAction() = default;
  virtual void SetException(bool value) = 0;  // its handler is to run
  virtual bool GetException() = 0;
  virtual void SetErrors(const std::string& errorActionDescription, const std::string& errors) = 0;
};

class IMwEndAction {  // keeps how the block was left until the End runs
 public:
  virtual ~IMwEndAction() = default;
  virtual void SetRunResult(bool value) = 0;
  virtual bool GetRunResult() = 0;
  virtual void SetException(bool value) = 0;
  virtual bool GetException() = 0;
  virtual void SetStopBuild(bool value) = 0;
  virtual bool GetStopBuild() = 0;
  virtual void StoreErrors(const std::string& errorActionDescription, const std::string& errors) = 0;
};

class IMwExitLoopAction {
 public:
  virtual ~IMwExitLoopAction() = default;
  virtual PAction GetLoopAction() = 0;  // the loop that it leaves
};

class IMwAsyncGroupAction {
 public:
  virtual ~IMwAsyncGroupAction() = default;
  virtual bool GetBuildStopped() = 0;  // a branch of the last run stopped it
};

// An editor searches and replaces in what an action holds beside its properties.
using TSearchTestStringFunc = std::function<bool(const std::string& text)>;
using TSearchRegisterResultProc = std::function<void(const std::string& propertyPath, const std::string& text)>;
class IActionSearchInternals {
 public:
  virtual ~IActionSearchInternals() = default;
  virtual void DoInternalSearch(const TSearchTestStringFunc& test, const TSearchRegisterResultProc& registerResult) = 0;
  // Replaces whole texts that are equal to the searched one.
  virtual void DoInternalReplace(const std::string& propertyPath, const std::string& searchText, const std::string& replaceText,
                                 bool ignoreCase) = 0;
};

class IActionRenameVariableReferences {  // keeps names of variables where no editor finds them
 public:
  virtual ~IActionRenameVariableReferences() = default;
  virtual void RenameVariableReference(const TStrings& renames) = 0;  // lines old=new
};

class IMwCustomUnusedVariableSearch {  // an editor asks it about variables that seem to be used nowhere
 public:
  virtual ~IMwCustomUnusedVariableSearch() = default;
  virtual void SearchForUnusedVariables(TStrings& names) = 0;  // takes off those that it uses
};

// Takes what the implementation of an action finds wrong with its settings while it validates them.
class IMwActionValidation {
 public:
  virtual ~IMwActionValidation() = default;
  virtual void AddValidationErrorMessage(const std::string& propName, const std::string& message) = 0;
  virtual void AddOptionsValidationError(const std::string& message,
                                         const std::shared_ptr<TMwOptionsObject>& options) = 0;  // the options may be null
};

class IMwCustomActionEvents {  // has event scripts that its definition adds
 public:
  virtual ~IMwCustomActionEvents() = default;
  virtual int GetBaseEventCount() = 0;  // the scripts before them
};

class IMwCustomUserAction {
 public:
  virtual ~IMwCustomUserAction() = default;
  virtual bool HasDefinition() const = 0;
  virtual void ReloadFromPackageDef() = 0;
};

}  // namespace Brantex
