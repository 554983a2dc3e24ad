#pragma once
#include "Core/Actions/ActionInfo.h"
#include "Core/Process/Process.h"

namespace Brantex {

// What the implementation of an action gets with each call, and may use until the call returns.
struct TCustomActionContext {
  std::shared_ptr<TMwActionInfo> ActionInfo;
  std::shared_ptr<TPropertyStore> Properties;
  std::shared_ptr<IPropertySetService> PropertySets;
  std::shared_ptr<IProjectObjectService> ProjectObjects;
  std::shared_ptr<IFileSetService> FileSets;
};

// A named message between actions and their hosts.
struct TMwCustomActionMessage : TObject {
  std::string Name, Params;
};

// Through which a backing object sends its mail: OnMailReceived(message).
class TMwActionMailboxOpener : public TObject, public IDispatch {
 public:
  std::function<void(const std::shared_ptr<TMwCustomActionMessage>&)> FOnMailReceived;
  int GetIDOfName(std::string_view name) override { return name == "OnMailReceived" ? 200 : -1; }
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return TMemberKind::Method; }
};

// ---- The faces of a backing object; only the first is a must ---------------------------------------------------------------------------

class ICustomAction {
 public:
  virtual ~ICustomAction() = default;
  virtual bool CanTerminate() = 0;
  virtual bool Execute(TCustomActionContext& context) = 0;
  virtual bool Validate(TCustomActionContext& context) = 0;
  virtual void Terminate(TCustomActionContext& context) = 0;  // from another thread while Execute works, with its context
};

class ICustomActionDesignTime {
 public:
  virtual ~ICustomActionDesignTime() = default;
  virtual void OnLoaded(TCustomActionContext& context) = 0;
  virtual void OnPropertiesChanged(TCustomActionContext& context) = 0;
};

class ICustomActionDesignTimeCleanup {
 public:
  virtual ~ICustomActionDesignTimeCleanup() = default;
  virtual void CleanUp(TCustomActionContext& context) = 0;
};

class ICustomActionMailbox {
 public:
  virtual ~ICustomActionMailbox() = default;
  virtual void OpenMailbox(const std::shared_ptr<TMwActionMailboxOpener>& mailbox) = 0;
  virtual void CloseMailbox(const std::shared_ptr<TMwActionMailboxOpener>& mailbox) = 0;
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
struct EBackingAssemblyLoadException : Exception { using Exception::Exception; };

class IBackingObjectFactory {
 public:
  virtual ~IBackingObjectFactory() = default;
  virtual bool LoadAssembly(const std::string& assembly) = 0;  // false when there is none
  // Null when the assembly has no such class; its name has no case.
  virtual std::shared_ptr<TObject> CreateObject(const std::string& assembly, const std::string& className) = 0;
};
// Set before the first project is read. Without one no assembly is found.
void SetBackingObjectFactory(const std::shared_ptr<IBackingObjectFactory>& value);

// ---- The action ------------------------------------------------------------------------------------------------------------------------

enum class TMwStringPropertySubtype { stDefault, stFilePath, stFolderPath, stMwVariable };

// One setting that the backing object finds in its property store, and how an editor shows it.
struct PropertyDefinition {
  std::string Name;
  TMwUserActionPropertyType PropertyType = TMwUserActionPropertyType::ptString;
  std::string DefaultValue, Description, Category, Alias, FileFilter;
  TMwStringPropertySubtype StringPropertySubType = TMwStringPropertySubtype::stDefault;
  bool IsHidden = false, IsDesignTimeReadOnly = false;
};

// Base of actions whose work is done by an object of another runtime. A descendant names its assembly and class and defines its settings.
class TMwDotNetBackedAction : public TMwAction,
                              public IMwActionValidation,
                              public IActionRenameVariableReferences,
                              public IMwActionNeedsRuntimeReset,
                              public IMwTimeoutAction,
                              public IStdIOCallback {
 public:
  CORVANE_CLASS(TMwDotNetBackedAction)
  ~TMwDotNetBackedAction() override;
  void Init() override;
  bool Execute() override;
  void Terminate() override;
  bool Validate(TMwActionValidationError& error) override;
  void Loaded() override;
  void Updated() override;
  std::string GetFormattedDescription() override;
  bool CanImpersonateUser() override { return FCanImpersonateUser; }
  bool GetCanTimeout() override { return FCanTimeout; }
  bool GetEnableTimeout() override { return FEnableTimeout && FCanTimeout; }
  void SetEnableTimeout(bool value) override { FEnableTimeout = value; }
  uint32_t GetTimeoutLength() override { return FTimeoutLength; }
  void SetTimeoutLength(uint32_t value) override { FTimeoutLength = value; }
  int GetHelpTopicID() override { return FHelpTopicID; }
  std::string GetQuickHelpFilename() override { return FQuickHelpFilename; }
  void GetPropertyAlias(TStrings& list) override;
  void GetPropertyHelp(TStrings& list) override;
  void GetHiddenProperties(TStrings& list) override;
  void GetReadOnlyProperties(TStrings& list) override;
  void Reset() override {}
  void RenameVariableReference(const TStrings& renames) override { throw Exception("Not implemented"); }
  void AddValidationErrorMessage(const std::string& propName, const std::string& message) override;
  void AddOptionsValidationError(const std::string& message, const std::shared_ptr<TMwOptionsObject>& options) override;
  void OnStdOutData(TMwProcess& process, const std::string& text) override { TakeOutput(text, &ICustomActionOutput::OnStdOutData); }
  void OnStdErrData(TMwProcess& process, const std::string& text) override { TakeOutput(text, &ICustomActionOutput::OnStdErrData); }

  virtual std::string GetBackingAssemblyName() = 0;
  virtual std::string GetBackingClassName() = 0;
  virtual std::vector<PropertyDefinition> GetPropertyDefinitions() { return {}; }
  const std::shared_ptr<TPropertyStore>& GetPropertyStore() const { return FPropertyStore; }
  std::shared_ptr<TObject> GetActionObject();  // made at the first call; null when it can't be had
  void NotifyUnloadPending();                  // the runtime forgets the assembly: the next call makes a new object

  using TActionMailHandler = std::function<void(const std::shared_ptr<TMwCustomActionMessage>& message, TMwAction& action)>;
  void SendToAll(const std::shared_ptr<TMwCustomActionMessage>& message);
  const TActionMailHandler& GetOnReceivedActionMail() const { return FOnReceivedActionMail; }
  void SetOnReceivedActionMail(const TActionMailHandler& value);

 protected:
  void SetTimeoutOptions(TMwProcess& process);

  // Set by descendants.
  int FHelpTopicID = -1;
  std::string FQuickHelpFilename;
  // The automatic description: "{Property}" is the property's value, "{?Property:then:else?}" depends on whether it is set.
  std::string FDescriptionTemplate;
  bool FCanImpersonateUser = false, FCanTimeout = false;
  std::shared_ptr<ICustomActionOutput> FOutputReceiver;
  bool FForwardOutput = false;  // to the receiver; otherwise into the buffer
  TStrings FOutputBuffer;

 private:
  using PContext = std::shared_ptr<TCustomActionContext>;
  void WithContext(const std::function<void(const PContext&)>& call);
  void CallDesignTime(const char* event, void (ICustomActionDesignTime::*call)(TCustomActionContext&));
  void CallMailbox(const std::function<void(ICustomActionMailbox&, TCustomActionContext&)>& call);
  bool ExecuteObject(const std::shared_ptr<ICustomAction>& object, const PContext& context);
  std::shared_ptr<ICustomAction> GetCustomAction();  // null without a backing object; raises when that is no action
  void CleanUp();
  void TakeOutput(const std::string& text, void (ICustomActionOutput::*receive)(const std::string&, TCustomActionContext&));
  bool IsSet(const std::string& propertyName) const;

  const std::shared_ptr<TPropertyStore> FPropertyStore = New<TPropertyStore>();
  const std::shared_ptr<TMwActionMailboxOpener> FMailbox = New<TMwActionMailboxOpener>();
  TActionMailHandler FOnReceivedActionMail;
  std::shared_ptr<TObject> FBackingObject;
  TMwActionValidationError* FValidationErrors = nullptr;  // while it validates
  bool FEnableTimeout = false;
  uint32_t FTimeoutLength = 2;  // minutes

  std::mutex FRunningLock;  // guards the next two, which other threads use, and the output buffer
  std::shared_ptr<ICustomAction> FRunningObject;  // while it executes
  PContext FRunningContext;
};

}  // namespace Brantex
