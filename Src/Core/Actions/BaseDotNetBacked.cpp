#include "Core/Actions/BaseDotNetBacked.h"

#include "Core/Options/Interfaces.h"
#include "Core/Utils/ErrorReport.h"
#include "Core/Utils/RegEx.h"
#include "Core/Validation.h"

namespace Brantex {
namespace {

std::shared_ptr<IBackingObjectFactory> factory;

// What a failed call says, with all that the other runtime knows.
std::string FailureText(const std::exception& e) {
  auto clr = dynamic_cast<const ECLRException*>(&e);
  if (!clr) return e.what();
  return std::string(e.what()) + "\r\nSource : " + clr->Source + (clr->StackTrace.empty() ? "" : "\r\nStackTrace : " + clr->StackTrace);
}

}  // namespace

void SetBackingObjectFactory(const std::shared_ptr<IBackingObjectFactory>& value) { factory = value; }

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
    FPropertyStore->AddProperty(definition.Name, definition.PropertyType, definition.DefaultValue);
  }
}

TMwDotNetBackedAction::~TMwDotNetBackedAction() {
  FMailbox->FOnMailReceived = nullptr;
  try {
    if (auto mailbox = Supports<ICustomActionMailbox>(FBackingObject)) mailbox->CloseMailbox(FMailbox);
    CleanUp();
  } catch (const std::exception&) {
    // Nobody is left to hear of it.
  }
}

// ---- The backing object ----------------------------------------------------------------------------------------------------------------

std::shared_ptr<TObject> TMwDotNetBackedAction::GetActionObject() {
  if (FBackingObject) return FBackingObject;
  const std::string assembly = GetBackingAssemblyName();
  try {
    if (!factory || !factory->LoadAssembly(assembly)) return LogError("Failed to load Assembly " + assembly), nullptr;
    return FBackingObject = factory->CreateObject(assembly, GetBackingClassName());
  } catch (const ECLRException& e) {
    throw EBackingAssemblyLoadException(e.what());
  }
}

std::shared_ptr<ICustomAction> TMwDotNetBackedAction::GetCustomAction() {
  auto object = GetActionObject();
  auto action = Supports<ICustomAction>(object);
  if (object && !action) throw Exception("Action does not implement the IMwCustomAction interface");
  return action;
}

void TMwDotNetBackedAction::NotifyUnloadPending() {
  CleanUp();
  FBackingObject = nullptr;
  std::lock_guard lock(FRunningLock);
  FRunningObject = nullptr;
  FOutputReceiver = nullptr;
}

void TMwDotNetBackedAction::CleanUp() {
  auto cleanup = Supports<ICustomActionDesignTimeCleanup>(FBackingObject);
  if (cleanup) WithContext([&](const PContext& context) { cleanup->CleanUp(*context); });
}

void TMwDotNetBackedAction::WithContext(const std::function<void(const PContext&)>& call) {
  auto info = New<TMwActionInfo>(*this, FPropertyStore);
  TFinally detach([&] { info->Detach(); });
  call(std::make_shared<TCustomActionContext>(
      TCustomActionContext{info, FPropertyStore, GetPropertySetService(), GetProjectObjectService(), GetFileSetService()}));
}

// ---- A run -----------------------------------------------------------------------------------------------------------------------------

bool TMwDotNetBackedAction::Execute() {
  bool result = false;
  try {
    WithContext([&](const PContext& context) {
      if (auto object = GetCustomAction()) result = ExecuteObject(object, context);
    });
  } catch (const ECLRException& e) {
    LogError(std::string("Error executing Action : ") + e.what());
    LogError("Source     : " + e.Source);
    if (!e.StackTrace.empty()) LogError("StackTrace : " + e.StackTrace);
  } catch (const std::exception& e) {
    LogError(std::string("Error executing Action : ") + e.what());
  }
  return result;
}

bool TMwDotNetBackedAction::ExecuteObject(const std::shared_ptr<ICustomAction>& object, const PContext& context) {
  auto setRunning = [&](const std::shared_ptr<ICustomAction>& running, const PContext& with) {
    std::lock_guard lock(FRunningLock);
    FRunningObject = running;
    FRunningContext = with;
  };
  SetCanTerminate(object->CanTerminate());
  setRunning(object, context);
  TFinally done([&] { setRunning(nullptr, nullptr); });
  return !GetTerminated() && object->Execute(*context);  // a terminate before this would not reach it
}

void TMwDotNetBackedAction::Terminate() {
  TMwAction::Terminate();
  std::unique_lock lock(FRunningLock);
  auto object = FRunningObject;
  auto context = FRunningContext;
  lock.unlock();
  if (object && GetCanTerminate()) object->Terminate(*context);
}

void TMwDotNetBackedAction::SetTimeoutOptions(TMwProcess& process) {
  if (!GetEnableTimeout() || FTimeoutLength == 0) return;
  process.Timeout = unsigned(std::min<int64_t>(int64_t(FTimeoutLength) * 60000, INT32_MAX));
  process.TerminateOnTimeout = true;
}

void TMwDotNetBackedAction::TakeOutput(const std::string& text, void (ICustomActionOutput::*receive)(const std::string&, TCustomActionContext&)) {
  std::unique_lock lock(FRunningLock);
  auto receiver = FForwardOutput ? FOutputReceiver : nullptr;
  auto context = FRunningContext;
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

void TMwDotNetBackedAction::AddValidationErrorMessage(const std::string& propName, const std::string& message) {
  if (FValidationErrors) FValidationErrors->AddError(propName, message);
}

void TMwDotNetBackedAction::AddOptionsValidationError(const std::string& message, const std::shared_ptr<TMwOptionsObject>& options) {
  if (!FValidationErrors) return;
  const std::string optionsName = options ? options->GetOptionsName() : std::string();
  const bool saysOptions = Text::Lower(optionsName).find("options") != std::string::npos;
  FValidationErrors->AddError(saysOptions ? optionsName : std::string(Text::Trim(std::string(Text::Trim(optionsName)) + " Options")), message, optionsName);
}

// ---- Editing ---------------------------------------------------------------------------------------------------------------------------

void TMwDotNetBackedAction::CallDesignTime(const char* event, void (ICustomActionDesignTime::*call)(TCustomActionContext&)) {
  auto designTime = Supports<ICustomActionDesignTime>(GetActionObject());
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
  std::string category;
  for (const PropertyDefinition& definition : GetPropertyDefinitions()) {
    if (definition.Category != category) list.Add("[" + (category = definition.Category) + "]");
    list.Add(definition.Alias.empty() ? definition.Name : definition.Name + "=" + definition.Alias);
  }
}

void TMwDotNetBackedAction::GetPropertyHelp(TStrings& list) {
  TMwAction::GetPropertyHelp(list);
  for (const PropertyDefinition& definition : GetPropertyDefinitions()) {
    if (!definition.Description.empty()) list.Add(definition.Name + "=" + definition.Description);
  }
}

void TMwDotNetBackedAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  for (const PropertyDefinition& definition : GetPropertyDefinitions()) {
    if (definition.IsHidden) list.Add(definition.Name);
  }
}

void TMwDotNetBackedAction::GetReadOnlyProperties(TStrings& list) {
  TMwAction::GetReadOnlyProperties(list);
  for (const PropertyDefinition& definition : GetPropertyDefinitions()) {
    if (definition.IsDesignTimeReadOnly) list.Add(definition.Name);
  }
}

bool TMwDotNetBackedAction::IsSet(const std::string& propertyName) const {
  auto item = FPropertyStore->ItemByName(propertyName);
  if (!item) return false;
  return item->Value.IsText() ? !item->Value.Text().empty() : item->Value.ToDouble() != 0;
}

std::string TMwDotNetBackedAction::GetFormattedDescription() {
  if (FDescriptionTemplate.empty() || FDescriptionTemplate == "{Action Name}") return GetActionName();
  static const TRegularExpression choices(R"(\{\?(.*?)\?\})", {RegExOption::SingleLine, RegExOption::Compiled});
  static const TRegularExpression properties(R"(\{([^}]*)\})", {RegExOption::Compiled});
  std::string text = choices.Replace(FDescriptionTemplate, [this](const TMatch& tag) {
    auto parts = Text::Split(tag.GroupValue(1), ':');
    parts.resize(std::max<size_t>(parts.size(), 3));
    return IsSet(parts[0]) ? parts[1] : parts[2];
  });
  text = properties.Replace(text, [this](const TMatch& tag) {
    const std::string name = tag.GroupValue(1);
    if (name == "Action Name") return GetActionName();
    auto item = FPropertyStore->ItemByName(name);
    return item ? item->Value.ToText() : std::string();
  });
  for (const char* lineBreak : {"\r\n", "\r", "\n"}) text = Text::Replace(text, lineBreak, " ");
  return text;
}

// ---- Mail ------------------------------------------------------------------------------------------------------------------------------

void TMwDotNetBackedAction::CallMailbox(const std::function<void(ICustomActionMailbox&, TCustomActionContext&)>& call) {
  try {
    auto mailbox = Supports<ICustomActionMailbox>(GetActionObject());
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
