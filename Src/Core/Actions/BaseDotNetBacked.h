#pragma once
#include "Core/Actions/CustomActionParts.h"
#include "Core/Process/MwProcess.h"

namespace Brantex {

// Set before the first project is read. Without one no assembly is found.
void SetBackingObjectFactory(const std::shared_ptr<IBackingObjectFactory>& value);
std::shared_ptr<TObject> NewBackingObject(TMwAction& action, const TBackingClass& wanted);  // raises EBackingAssemblyLoadException

// Base of actions whose work is done by an object of another runtime. A descendant names its assembly and class and defines its settings.
class TMwDotNetBackedAction : public TMwAction,
                              public TCustomActionValidation,
                              public IActionRenameVariableReferences,
                              public IMwActionNeedsRuntimeReset,
                              public TCustomActionTimeout,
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
  int GetHelpTopicID() override { return FHelpTopicID; }
  std::string GetQuickHelpFilename() override { return FQuickHelpFilename; }
  void GetPropertyAlias(TStrings& list) override;
  void GetPropertyHelp(TStrings& list) override;
  void GetHiddenProperties(TStrings& list) override;
  void GetReadOnlyProperties(TStrings& list) override;
  void Reset() override {}
  void RenameVariableReference(const TStrings& renames) override { throw Exception("Not implemented"); }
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
  // Set by descendants.
  int FHelpTopicID = -1;
  std::string FQuickHelpFilename;
  std::string FDescriptionTemplate;  // see DescribeByFormat
  bool FCanImpersonateUser = false;
  std::shared_ptr<ICustomActionOutput> FOutputReceiver;
  bool FForwardOutput = false;  // to the receiver; otherwise into the buffer
  TStrings FOutputBuffer;

 private:
  using PContext = std::shared_ptr<TCustomActionContext>;
  void WithContext(const std::function<void(const PContext&)>& call);
  void CallDesignTime(const char* event, void (ICustomActionDesignTime::*call)(TCustomActionContext&));
  void CallMailbox(const std::function<void(ICustomActionMailbox&, TCustomActionContext&)>& call);
  std::shared_ptr<ICustomAction> GetCustomAction();  // null without a backing object; raises when that is no action
  void CleanUp();
  void TakeOutput(const std::string& text, void (ICustomActionOutput::*receive)(const std::string&, TCustomActionContext&));

  const std::shared_ptr<TPropertyStore> FPropertyStore = New<TPropertyStore>();
  const std::shared_ptr<TMwActionMailboxOpener> FMailbox = New<TMwActionMailboxOpener>();
  TActionMailHandler FOnReceivedActionMail;
  std::shared_ptr<TObject> FBackingObject;

  TRunningImplementation FRunning;
  TCustomActionMail FMail;
  std::mutex FOutputLock;  // guards the receiver and the buffer
};

}  // namespace Brantex
