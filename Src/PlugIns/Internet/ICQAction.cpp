#include "PlugIns/Internet/ICQAction.h"

#include "Core/Validation.h"

namespace Brantex {

bool TICQAction::Execute() {
  std::string number, password, message;
  if (!TryExpandExpression("ICQ Number", ICQNumber, number, true)) return false;
  if (TryStrToInt(number).value_or(0) <= 0) throw EFailAction("Invalid ICQ Number : " + number);
  if (!TryExpandExpression("Password", Cookie, password, true)) return false;
  if (ToICQNumber.empty()) throw EFailAction("To ICQ Number is blank");
  if (!TryExpandExpression("Message", TheMessage, message, true) || !CheckRecipients()) return false;
  LogError("Failed to login");
  LogError("The ICQ service does not exist any more");
  return false;
}

bool TICQAction::CheckRecipients() {
  const auto recipients = New<TStrings>();
  recipients->SetText(Text::Trim(ToICQNumber));
  for (int i = 0; i < recipients->Count(); ++i) {
    std::string recipient;
    if (!TryExpandExpression("To ICQ " + std::to_string(i), recipients->Get(i), recipient, false)) return false;
    if (!SendSMS && TryStrToInt(recipient).value_or(0) < 1) throw EFailAction("Invalid ICQ (" + std::to_string(i) + "): " + recipient);
  }
  return true;
}

bool TICQAction::Validate(TMwActionValidationError& error) {
  const std::tuple<const std::string&, const char*, const char*> required[] = {
      {ICQNumber, "ICQ Number", "Your ICQ Number has not been set"},   {Cookie, "Password", "Your ICQ Password has not been set"},
      {TheMessage, "Message", "The message to send has not been set"}, {Server, "Server", "An ICQ Server has not been set"},
      {ToICQNumber, "To ICQ", "The ICQ recipient has not been set"},
  };
  bool isValid = true;
  for (const auto& [value, property, message] : required) {
    if (!value.empty()) continue;
    error.AddError(property, message);
    isValid = false;
  }
  return isValid;
}

void TICQAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  list.Add("Cookie");
}

const TClass& TICQAction::Class() {
  using T = TICQAction;
  static const TClass& info = Describe<T, TMwAction>("TICQAction")
      .StoredAs("action.icq.post")
      .Published<&T::ICQNumber>("ICQNumber")
      .Published<&T::Cookie>("Cookie").Encrypted()
      .Published<&T::ToICQNumber>("ToICQNumber")
      .Published<&T::TheMessage>("TheMessage")
      .Published<&T::Server>("Server")
      .Published<&T::Port>("Port").Default(5190)
      .Published<&T::SendSMS>("SendSMS").Default(false);
  return info;
}

}  // namespace Brantex
