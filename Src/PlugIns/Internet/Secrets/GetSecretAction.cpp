#include "PlugIns/Internet/Secrets/GetSecretAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"

namespace Brantex {

void TGetSecretAction::SignalStop() {
  TMwAction::SignalStop();
  FStop.Cancel();
}

void TGetSecretAction::Terminate() {
  TMwAction::Terminate();
  FStop.Cancel();
}

void TGetSecretAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  for (const TProperty* property : ClassType().Properties()) {
    if (property->IsEncrypted) list.Add(property->Name);
  }
}

// A server that quotes what it was sent does so as it came: in JSON or in a form.
void TGetSecretAction::KeepEverySpelling(const std::string& secret) {
  for (const std::string& text : {secret, TYAMLCharUtils::EscapeStringForJSON(secret), UrlEncode(secret)}) {
    if (!text.empty()) KeepSecret(text);
  }
}

bool TGetSecretAction::TryExpandAll(std::initializer_list<TRequired> values) {
  for (const auto& [name, value, expanded, isSecret] : values) {
    const bool isDone = isSecret ? Expand(name, TSecretText(value), expanded) : Expand(name, value, expanded);
    if (!isDone) return false;
    if (isSecret) KeepEverySpelling(expanded);
  }
  return true;
}

bool TGetSecretAction::Fetch(const std::string& variable, const std::string& announcement, const std::string& failure,
                             const std::function<std::string(const TStoreCaller& caller)>& getSecret) {
  if (!IsVariableDefined(variable)) return LogError("Variable not defined : " + variable), false;
  FStop.Reset();
  if (IsEnding()) FStop.Cancel();  // it came before
  std::stop_callback stopped(GetActionContext()->GetStopToken(), [this] { FStop.Cancel(); });
  LogInfo(announcement);
  try {
    const std::string secret = getSecret({FStop.Token(), [this](const std::string& text) { KeepEverySpelling(text); },
                                          [this](const std::string& text) { LogWarning(text); }});
    KeepEverySpelling(secret);
    SetVariable(variable, secret);
  } catch (const std::exception& e) {
    return LogError(failure + e.what()), false;
  }
  LogSuccess("Secret stored in variable : " + variable);
  return true;
}

const TClass& TGetSecretAction::Class() {
  static const TClass& info = Describe<TGetSecretAction, TMwAction>("TGetSecretAction").Abstract();
  return info;
}

bool RequireAll(TMwActionValidationError& error, std::initializer_list<std::tuple<const char*, const std::string&, const char*>> values) {
  bool isValid = true;
  for (const auto& [property, value, message] : values) {
    if (!value.empty()) continue;
    error.AddError(property, message);
    isValid = false;
  }
  return isValid;
}

}  // namespace Brantex
