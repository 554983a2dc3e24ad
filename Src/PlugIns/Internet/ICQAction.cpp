#include "PlugIns/Internet/ICQAction.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {

bool TICQAction::Execute() {
  std::string number, password, message;
  if (!Expand("ICQ Number", ICQNumber, number)) return false;
  if (TryStrToInt(number).value_or(0) <= 0) throw EFailAction("Invalid ICQ Number : " + number);
  if (!Expand("Password", Cookie, password)) return false;
  if (ToICQNumber.empty()) throw EFailAction("To ICQ Number is blank");
  if (!Expand("Message", TheMessage, message) || !CheckRecipients()) return false;
  LogError("Failed to login");
  LogError("The ICQ service does not exist any more");
  return false;
}

bool TICQAction::CheckRecipients() {
  const auto recipients = New<TStrings>();
  recipients->SetText(Text::Trim(ToICQNumber));
  for (int i = 0; i < recipients->Count(); ++i) {
    std::string recipient;
    if (!Expand("To ICQ " + std::to_string(i), recipients->Get(i), recipient, MayBeEmpty)) return false;
    if (!SendSMS && TryStrToInt(recipient).value_or(0) < 1) throw EFailAction("Invalid ICQ (" + std::to_string(i) + "): " + recipient);
  }
  return true;
}

bool TICQAction::Validate(TMwActionValidationError& error) {
  bool isValid = Require(error, ICQNumber, "ICQNumber", "Your ICQ Number has not been set");
  isValid &= Require(error, Cookie, "Cookie", "Your ICQ Password has not been set");
  isValid &= Require(error, TheMessage, "TheMessage", "The message to send has not been set");
  isValid &= Require(error, Server, "Server", "An ICQ Server has not been set");
  return isValid & Require(error, ToICQNumber, "ToICQNumber", "The ICQ recipient has not been set");
}

// clang-format off
const TClass& TICQAction::Class() {
  using T = TICQAction;
  static const TClass& info = Describe<T, TMwAction>("TICQAction")
      .Title("Send ICQ Message").HelpPage(2340, "Plugins\\SendICQMessage.html")
      .StoredAs("action.icq.post")
      .Summary("Belongs to a message service that exists no more: it always fails.")
      .Section("Login info")
      .Published<&T::ICQNumber>("ICQNumber").Caption("ICQ number")
      .Published<&T::Cookie>("Cookie").Encrypted().Hidden().Caption("Password")
      .Published<&T::Server>("Server")
      .Published<&T::Port>("Port").Default(5190)
      .Section("ICQ Message")
      .Published<&T::SendSMS>("SendSMS").Default(false)
      .Published<&T::ToICQNumber>("ToICQNumber").Caption("To ICQ").Help("One recipient a line")
      .Published<&T::TheMessage>("TheMessage").Caption("Message");
  return info;
}

}  // namespace Brantex
