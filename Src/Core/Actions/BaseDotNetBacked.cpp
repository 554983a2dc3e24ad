#include "Core/Actions/BaseDotNetBacked.h"

#include "Core/Actions/Custom/Context.h"
#include "Core/Actions/Validation.h"
#include "Core/Utils/ErrorReport.h"

namespace Brantex {
namespace {

std::shared_ptr<IBackingObjectFactory> factory;

}  // namespace

void SetBackingObjectFactory(const std::shared_ptr<IBackingObjectFactory>& value) { factory = value; }

std::shared_ptr<TObject> NewBackingObject(TMwAction& action, const TBackingClass& wanted) {
  if (!factory) throw EBackingAssemblyLoadException("Failed to load Assembly " + wanted.Assembly);
  try {
    return factory->CreateObject(action, wanted);
  } catch (const ECLRException& e) {
    throw EBackingAssemblyLoadException(FailureText(e));
  }
}

TVariant TMwActionMailboxOpener::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  if (id != 200 || kind == TInvokeKind::Put) throw EDispatchError(EDispatchError::MemberNotFound);
  if (arguments.size() != 1) throw EDispatchError(EDispatchError::BadParamCount);
  auto message = arguments[0].ToObject<TMwCustomActionMessage>();
  if (!message) throw EDispatchError(EDispatchError::TypeMismatch);
  if (FOnMailReceived) FOnMailReceived(message);
  return {};
}

void TMwDotNetBackedAction::Init() {
  TMwAction::Init();
  FMailbox->FOnMailReceived = [this](const std::shared_ptr<TMwCustomActionMessage>& message) {
    if (FOnReceivedActionMail) FOnReceivedActionMail(message, *this);
  };
  SetCanTerminate(true);
  for (const PropertyDefinition& definition : GetPropertyDefinitions()) {
    FPropertyStore->AddProperty(definition);
  }
}

TMwDotNetBackedAction::~TMwDotNetBackedAction() {
  FMailbox->FOnMailReceived = nullptr;
  try {
    if (auto mailbox = FindFace<ICustomActionMailbox>(FBackingObject)) mailbox->CloseMailbox(FMailbox);
    CleanUp();
  } catch (const std::exception&) {
    // Nobody is left to hear of it.
  }
}

// ---- The backing object ----------------------------------------------------------------------------------------------------------------

std::shared_ptr<TObject> TMwDotNetBackedAction::GetActionObject() {
  if (!FBackingObject) FBackingObject = NewBackingObject(*this, {GetBackingAssemblyName(), GetBackingClassName()});
  return FBackingObject;
}

std::shared_ptr<ICustomAction> TMwDotNetBackedAction::GetCustomAction() {
  auto object = GetActionObject();
  auto action = FindFace<ICustomAction>(object);
  if (object && !action) throw Exception("Action does not implement the IMwCustomAction interface");
  return action;
}

void TMwDotNetBackedAction::NotifyUnloadPending() {
  CleanUp();
  FBackingObject = nullptr;
  FRunning.Forget();
  std::lock_guard lock(FOutputLock);
  FOutputReceiver = nullptr;
}

void TMwDotNetBackedAction::CleanUp() {
  auto cleanup = FindFace<ICustomActionDesignTimeCleanup>(FBackingObject);
  if (cleanup) WithContext([&](const PContext& context) { cleanup->CleanUp(*context); });
}

void TMwDotNetBackedAction::WithContext(const std::function<void(const PContext&)>& call) {
  auto context = New<TMwCustomActionContext>(*this, FPropertyStore);
  TFinally detach([&] { context->Detach(); });
  call(context);
}

// ---- A run -----------------------------------------------------------------------------------------------------------------------------

bool TMwDotNetBackedAction::Execute() {
  bool result = false;
  try {
    WithContext([&](const PContext& context) {
      auto object = GetCustomAction();
      if (!object) return;
      FMail.Read(*this, FBackingObject, *context);
      result = FRunning.Execute(*this, object, context);
    });
  } catch (const EFailAction&) {
    throw;
  } catch (const std::exception& e) {
    LogImplementationFailure(*this, e);
  }
  return result;
}

void TMwDotNetBackedAction::Terminate() {
  TMwAction::Terminate();
  FRunning.Terminate(*this);
}

void TMwDotNetBackedAction::TakeOutput(const std::string& text,
                                       void (ICustomActionOutput::*receive)(const std::string&, TCustomActionContext&)) {
  const PContext context = FRunning.Context();
  std::unique_lock lock(FOutputLock);
  auto receiver = FForwardOutput ? FOutputReceiver : nullptr;
  if (!receiver || !context) {
    FOutputBuffer.Add(text);
    return;
  }
  lock.unlock();
  (*receiver.*receive)(text, *context);
}

// ---- Validation ------------------------------------------------------------------------------------------------------------------------

bool TMwDotNetBackedAction::Validate(TMwActionValidationError& error) {
  FValidationErrors = &error;
  TFinally done([&] { FValidationErrors = nullptr; });
  bool result = false;
  try {
    WithContext([&](const PContext& context) {
      if (auto object = GetCustomAction()) result = object->Validate(*context);
      else AddValidationErrorMessage("Unable to create an instance of " + GetBackingClassName(), {});
    });
  } catch (const std::exception& e) {
    AddValidationErrorMessage("Error Validating action :", Text::Replace(e.what(), "\r\n", " "));
  }
  return result;
}

// ---- Editing ---------------------------------------------------------------------------------------------------------------------------

void TMwDotNetBackedAction::CallDesignTime(const char* event, void (ICustomActionDesignTime::*call)(TCustomActionContext&)) {
  auto designTime = FindFace<ICustomActionDesignTime>(GetActionObject());
  if (!designTime) return;
  try {
    WithContext([&](const PContext& context) { (*designTime.*call)(*context); });
  } catch (const std::exception& e) {
    throw Exception(std::string("Error calling ") + event + " of action : " + FailureText(e));
  }
}

void TMwDotNetBackedAction::Loaded() {
  TMwAction::Loaded();
  try {
    CallDesignTime("OnLoaded", &ICustomActionDesignTime::OnLoaded);
  } catch (const std::exception& e) {
    ReportGlobalError(std::string("Error occured in OnLoaded action event:\r\n") + e.what());
  }
}

void TMwDotNetBackedAction::Updated() {
  TMwAction::Updated();
  try {
    CallDesignTime("OnPropertiesChanged", &ICustomActionDesignTime::OnPropertiesChanged);
  } catch (const EBackingAssemblyLoadException&) {
    // The run will say so.
  } catch (const std::exception& e) {
    throw Exception(std::string("Error calling OnPropertiesChanged : ") + e.what());
  }
}

void TMwDotNetBackedAction::GetPropertyAlias(TStrings& list) {
  TMwAction::GetPropertyAlias(list);
  AddPropertyAliases(GetPropertyDefinitions(), list);
}

void TMwDotNetBackedAction::GetPropertyHelp(TStrings& list) {
  TMwAction::GetPropertyHelp(list);
  AddPropertyHelp(GetPropertyDefinitions(), list);
}

void TMwDotNetBackedAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  AddPropertiesWith(&PropertyDefinition::IsHidden, GetPropertyDefinitions(), list);
}

void TMwDotNetBackedAction::GetReadOnlyProperties(TStrings& list) {
  TMwAction::GetReadOnlyProperties(list);
  AddPropertiesWith(&PropertyDefinition::IsDesignTimeReadOnly, GetPropertyDefinitions(), list);
}

std::string TMwDotNetBackedAction::GetFormattedDescription() {
  return DescribeByFormat(FDescriptionTemplate, GetActionName(), *FPropertyStore);
}

// ---- Mail ------------------------------------------------------------------------------------------------------------------------------

void TMwDotNetBackedAction::CallMailbox(const std::function<void(ICustomActionMailbox&, TCustomActionContext&)>& call) {
  try {
    auto mailbox = FindFace<ICustomActionMailbox>(GetActionObject());
    if (mailbox) WithContext([&](const PContext& context) { call(*mailbox, *context); });
  } catch (const std::exception& e) {
    LogError(std::string("Error executing activity for action : ") + e.what());
  }
}

void TMwDotNetBackedAction::SetOnReceivedActionMail(const TActionMailHandler& value) {
  FOnReceivedActionMail = value;
  CallMailbox([this](ICustomActionMailbox& mailbox, TCustomActionContext&) { mailbox.OpenMailbox(FMailbox); });
}

void TMwDotNetBackedAction::SendToAll(const std::shared_ptr<TMwCustomActionMessage>& message) {
  CallMailbox([&](ICustomActionMailbox& mailbox, TCustomActionContext& context) { mailbox.ReceiveMail(message, context); });
}

const TClass& TMwDotNetBackedAction::Class() {
  static const TClass& info = Describe<TMwDotNetBackedAction, TMwAction>("TMwDotNetBackedAction").Abstract();
  return info;
}

}  // namespace Brantex
