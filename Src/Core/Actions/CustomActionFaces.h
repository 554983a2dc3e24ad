#pragma once
#include "Core/Actions/ActionInfo.h"

// What an action needs of those who do its work, and gives them: a class of another runtime, of an action library, or the scripts of a
// package.
namespace Brantex {

class TCommandLine;
class TCustomEnvironmentBlock;

// What the implementation of an action gets with each call, and may use until the call returns.
struct TCustomActionContext {
  std::shared_ptr<TMwActionInfo> ActionInfo;
  std::shared_ptr<TPropertyStore> Properties;
  std::shared_ptr<TMwPropertySetServiceImpl> PropertySets;
  std::shared_ptr<TMwProjectObjectServiceImpl> ProjectObjects;
  std::shared_ptr<TMwFileSetServiceImpl> FileSets;
};

// A named message between actions and their hosts.
class TMwCustomActionMessage : public TObject, public IDispatch {
 public:
  std::string Name, Params;
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return TMemberKind::Method; }
};

// Through which a backing object sends its mail: OnMailReceived(message).
class TMwActionMailboxOpener : public TObject, public IDispatch {
 public:
  std::function<void(const std::shared_ptr<TMwCustomActionMessage>&)> FOnMailReceived;
  int GetIDOfName(std::string_view name) override { return name == "OnMailReceived" ? 200 : -1; }
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return TMemberKind::Method; }
};

// ---- The work: one of the first three, by the kind of the action -----------------------------------------------------------------------

class ICustomAction {
 public:
  static constexpr const char* kFace = "ICustomAction";
  virtual ~ICustomAction() = default;
  virtual bool CanTerminate() = 0;
  virtual bool Execute(TCustomActionContext& context) = 0;
  virtual bool Validate(TCustomActionContext& context) = 0;
  virtual void Terminate(TCustomActionContext& context) = 0;  // from another thread while Execute works, with its context
};

// How the program of an action is started.
struct TCustomProgramOptions {
  bool RedirectStdOut = true, RedirectStdErr = true;
  bool LiveCapture = false;  // the output is handed over while the program runs
  bool HideWindow = true, WaitForCompletion = true;
  bool CapturesAlways = true;  // without live capture, whatever the first two say
};

// Describes a program, which the action runs, and says what came of it.
class ICustomExecuteAction {
 public:
  static constexpr const char* kFace = "ICustomExecuteAction";
  virtual ~ICustomExecuteAction() = default;
  virtual bool Validate(TCustomActionContext& context) = 0;
  virtual std::string GetExecutablePath(TCustomActionContext& context) = 0;  // an expression
  virtual std::string GetStartDir(TCustomActionContext& context) = 0;        // empty: that of the program
  virtual void ChangeEnvironment(TCustomActionContext& context, const std::shared_ptr<TCustomEnvironmentBlock>& environment) {}
  // False ends the action.
  virtual bool GetCommandLine(TCustomActionContext& context, const std::shared_ptr<TCommandLine>& commandLine) = 0;
  virtual bool BeforeExecute(TCustomActionContext& context, const std::shared_ptr<TCommandLine>& commandLine,
                             TCustomProgramOptions& options) = 0;
  virtual bool OnInterpretResult(TCustomActionContext& context, int result) = 0;  // whether OnSuccess or OnFailure follows, which decide
  virtual bool OnSuccess(TCustomActionContext& context, int result) = 0;
  virtual bool OnFailure(TCustomActionContext& context, int result) = 0;
  virtual void OnStdOut(TCustomActionContext& context,
                        const std::string& text) = 0;  // these two also on other threads, never by two at once
  virtual void OnStdErr(TCustomActionContext& context, const std::string& text) = 0;
};

// The items of a loop.
class ICustomIteratorAction {
 public:
  static constexpr const char* kFace = "ICustomIteratorAction";
  virtual ~ICustomIteratorAction() = default;
  virtual bool Validate(TCustomActionContext& context) = 0;
  virtual bool OnInitialiseIterator(TCustomActionContext& context, const std::shared_ptr<TStrings>& items) = 0;
  virtual TVariant OnGetCurrentValue(TCustomActionContext& context, const std::shared_ptr<TStrings>& items, int iteration) = 0;  // from 1
  virtual bool IsVariableCompulsory(TCustomActionContext& context) = 0;
};

// ---- What else an implementation may take part in --------------------------------------------------------------------------------------

class ICustomActionDesignTime {
 public:
  static constexpr const char* kFace = "ICustomActionDesignTime";
  virtual ~ICustomActionDesignTime() = default;
  virtual void OnLoaded(TCustomActionContext& context) = 0;
  virtual void OnPropertiesChanged(TCustomActionContext& context) = 0;
};

class ICustomActionDesignTimeCleanup {
 public:
  static constexpr const char* kFace = "ICustomActionDesignTimeCleanup";
  virtual ~ICustomActionDesignTimeCleanup() = default;
  virtual void CleanUp(TCustomActionContext& context) = 0;
};

class ICustomActionRenameVariables {
 public:
  static constexpr const char* kFace = "ICustomActionRenameVariables";
  virtual ~ICustomActionRenameVariables() = default;
  virtual void RenameVariables(TCustomActionContext& context, const std::shared_ptr<TStrings>& renames) = 0;  // lines old=new
};

class ICustomActionMailbox {
 public:
  static constexpr const char* kFace = "ICustomActionMailbox";
  virtual ~ICustomActionMailbox() = default;
  virtual void OpenMailbox(const std::shared_ptr<TMwActionMailboxOpener>& mailbox) {}
  virtual void CloseMailbox(const std::shared_ptr<TMwActionMailboxOpener>& mailbox) {}
  virtual void ReceiveMail(const std::shared_ptr<TMwCustomActionMessage>& message, TCustomActionContext& context) = 0;
};

class ICustomActionOutput {  // takes what the programs of the action write
 public:
  virtual ~ICustomActionOutput() = default;
  virtual void OnStdOutData(const std::string& text, TCustomActionContext& context) = 0;
  virtual void OnStdErrData(const std::string& text, TCustomActionContext& context) = 0;
};

// ---- Where backing objects come from ---------------------------------------------------------------------------------------------------

// A failure inside the runtime of a backing object.
struct ECLRException : Exception {
  ECLRException(const std::string& message, std::string source, std::string stackTrace = {})
      : Exception(message), Source(std::move(source)), StackTrace(std::move(stackTrace)) {}
  std::string Source, StackTrace;
};
struct EBackingAssemblyLoadException : EFailAction {  // there is no runtime, no assembly or no class
  using EFailAction::EFailAction;
};
std::string FailureText(const std::exception& e);  // with all that the other runtime knows
void LogImplementationFailure(TMwAction& action, const std::exception& e,
                              const std::string& whatFailed = "Error executing Action : ");  // the same as lines of the action

// An object whose class lies there. Ours has all faces, but its class may have fewer.
class IBackingObject {
 public:
  virtual ~IBackingObject() = default;
  virtual bool HasFace(const std::string& name) const = 0;
  virtual bool IsCurrent() = 0;                       // false: its runtime has ended, or its class was built anew
  virtual std::string WhatIsMissing() { return {}; }  // of the assemblies that its class may need while it works
};
template <class T>
std::shared_ptr<T> FindFace(const std::shared_ptr<TObject>& object) {
  const auto backing = Supports<IBackingObject>(object);
  return backing && !backing->HasFace(T::kFace) ? nullptr : Supports<T>(object);
}

struct TBackingClass {
  std::string Assembly, Name;  // the name of the class has no case
  std::string Folder = {};     // where the assembly is looked for first
};
class IBackingObjectFactory {
 public:
  virtual ~IBackingObjectFactory() = default;
  virtual std::shared_ptr<TObject> CreateObject(TMwAction& action,
                                                const TBackingClass& wanted) = 0;  // raises EBackingAssemblyLoadException
};

}  // namespace Brantex
