#include "Core/Actions/CustomActionParts.h"

#include "Core/Actions/Mail.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Interfaces.h"
#include "Core/Process/MwProcess.h"

namespace Brantex {
namespace {

bool IsSet(const TPropertyStore& properties, const std::string& name) {
  const TPropertyStore::TItem* item = properties.ItemByName(name);
  if (!item) return false;
  return item->Value.IsText() ? !item->Value.Text().empty() : item->Value.ToDouble() != 0;
}

std::string Chosen(const TPropertyStore& properties, const std::string& tag) {
  const size_t name = tag.find(':'), then = tag.find(':', name + 1);
  if (name == tag.npos) return tag;
  if (IsSet(properties, tag.substr(0, name))) return tag.substr(name + 1, then == tag.npos ? then : then - name - 1);
  return then == tag.npos ? std::string() : tag.substr(then + 1);
}

// Puts what `value` gives for it in the place of each text between the marks; one without its end stays.
std::string ReplaceTags(const std::string& text, std::string_view begin, std::string_view end,
                        const std::function<std::string(const std::string&)>& value) {
  std::string out;
  size_t from = 0;
  for (size_t at; (at = text.find(begin, from)) != text.npos;) {
    const size_t last = text.find(end, at + begin.size());
    if (last == text.npos) break;
    out += text.substr(from, at - from) + value(text.substr(at + begin.size(), last - at - begin.size()));
    from = last + end.size();
  }
  return out + text.substr(from);
}

}  // namespace

std::string DescribeByFormat(const std::string& format, const std::string& actionName, const TPropertyStore& properties,
                             const std::function<std::string(const std::string&)>& change) {
  if (format.empty() || format == "{Action Name}") return actionName;
  std::string text = ReplaceTags(format, "{?", "?}", [&](const std::string& tag) { return Chosen(properties, tag); });
  text = ReplaceTags(text, "{", "}", [&](const std::string& name) {
    if (Text::Same(name, "Action Name")) return actionName;
    const TPropertyStore::TItem* item = properties.ItemByName(name);
    if (!item || item->IsEncrypted) return std::string();
    return change ? change(item->Value.ToText()) : item->Value.ToText();
  });
  for (const char* lineBreak : {"\r\n", "\r", "\n"}) text = Text::Replace(text, lineBreak, " ");
  return text;
}

void AddPropertyAliases(const std::vector<PropertyDefinition>& properties, TStrings& list) {
  std::string category;
  for (const PropertyDefinition& property : properties) {
    if (property.Category != category) list.Add("[" + (category = property.Category) + "]");
    list.Add(property.Alias.empty() ? property.Name : property.Name + "=" + property.Alias);
  }
}

void AddPropertyHelp(const std::vector<PropertyDefinition>& properties, TStrings& list) {
  for (const PropertyDefinition& property : properties) {
    if (!property.Description.empty()) list.Add(property.Name + "=" + property.Description);
  }
}

void AddPropertiesWith(bool PropertyDefinition::*flag, const std::vector<PropertyDefinition>& properties, TStrings& list) {
  for (const PropertyDefinition& property : properties) {
    if (property.*flag) list.Add(property.Name);
  }
}

void TCustomActionValidation::AddValidationErrorMessage(const std::string& propName, const std::string& message) {
  if (FValidationErrors) FValidationErrors->AddError(propName, message);
}

void TCustomActionValidation::AddOptionsValidationError(const std::string& message, const std::shared_ptr<TMwOptionsObject>& options) {
  if (!FValidationErrors) return;
  const std::string optionsName = options ? options->GetOptionsName() : std::string();
  const bool saysOptions = Text::Lower(optionsName).find("options") != std::string::npos;
  FValidationErrors->AddError(saysOptions ? optionsName : std::string(Text::Trim(std::string(Text::Trim(optionsName)) + " Options")),
                              message, optionsName);
}

std::string FailureText(const std::exception& e) {
  auto clr = dynamic_cast<const ECLRException*>(&e);
  if (!clr) return e.what();
  return e.what() + (clr->Source.empty() ? "" : "\r\nSource : " + clr->Source) +
         (clr->StackTrace.empty() ? "" : "\r\nStackTrace : " + clr->StackTrace);
}

void LogImplementationFailure(TMwAction& action, const std::exception& e, const std::string& whatFailed) {
  action.LogError(whatFailed + e.what());
  auto clr = dynamic_cast<const ECLRException*>(&e);
  if (!clr) return;
  const std::string reason = action.GetErrors();
  if (!clr->Source.empty()) action.LogError("Source     : " + clr->Source);
  if (!clr->StackTrace.empty()) action.LogError("StackTrace : " + clr->StackTrace);
  action.SetErrors(reason);  // where it came from is none
}

int TMwCustomActionMessage::GetIDOfName(std::string_view name) {
  constexpr std::string_view names[] = {"Get_Name", "Set_Name", "Get_Params", "Set_Params"};
  auto at = std::ranges::find(names, name);
  return at == std::end(names) ? -1 : 200 + int(at - names);
}

TVariant TMwCustomActionMessage::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  if (id < 200 || id > 203 || kind == TInvokeKind::Put) throw EDispatchError(EDispatchError::MemberNotFound);
  if (arguments.size() != size_t(id % 2)) throw EDispatchError(EDispatchError::BadParamCount);
  std::string& field = id < 202 ? Name : Params;
  if (id % 2 == 0) return field;
  field = arguments[0].ToText();
  return {};
}

void TRunningImplementation::Set(std::shared_ptr<ICustomAction> object, std::shared_ptr<TCustomActionContext> context) {
  std::lock_guard lock(FLock);
  FObject = std::move(object);
  FContext = std::move(context);
}

std::shared_ptr<TCustomActionContext> TRunningImplementation::Context() {
  std::lock_guard lock(FLock);
  return FContext;
}

bool TRunningImplementation::Execute(TMwAction& action, const std::shared_ptr<ICustomAction>& object,
                                     const std::shared_ptr<TCustomActionContext>& context) {
  action.SetCanTerminate(object->CanTerminate());
  Set(object, context);
  TFinally done([this] { Forget(); });
  return !action.GetTerminated() && object->Execute(*context);  // a terminate before this would not reach it
}

void TRunningImplementation::Terminate(TMwAction& action) {
  std::unique_lock lock(FLock);
  auto object = FObject;
  auto context = FContext;
  lock.unlock();
  if (object && action.GetCanTerminate()) object->Terminate(*context);
}

void TCustomActionMail::Read(TMwAction& action, const std::shared_ptr<TObject>& object, TCustomActionContext& context) {
  const auto mailbox = FindFace<ICustomActionMailbox>(object);
  const auto run = action.GetActionContext();
  if (!mailbox || !run) return;
  while (const auto mail = run->GetActionMail().Get(FRead)) {
    ++FRead;
    if (mail->Sender == action.GetObjectID()) continue;
    auto message = New<TMwCustomActionMessage>();
    message->Name = mail->Name;
    message->Params = mail->Text;
    mailbox->ReceiveMail(message, context);
  }
}

void TCustomActionTimeout::SetTimeoutOptions(TMwProcess& process) {
  if (!GetEnableTimeout() || FTimeoutLength == 0) return;
  process.Timeout = unsigned(std::min<int64_t>(int64_t(FTimeoutLength) * 60000, INT32_MAX));
  process.TerminateOnTimeout = FTerminateOnTimeout;
}

}  // namespace Brantex
