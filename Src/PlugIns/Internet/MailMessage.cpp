#include "PlugIns/Internet/MailMessage.h"

#include "Core/Actions/Base.h"
#include "PlugIns/Internet/Mime/Module.h"
#include "Platform/Guid.h"
#include "Platform/Module.h"
#include "Platform/Text.h"

namespace Brantex {

std::string CheckedAddress(const std::string& text) {
  const std::string address(Text::Trim(text));
  const auto isForbidden = [](unsigned char c) { return c < ' ' || c == 127 || c == '<' || c == '>'; };
  if (std::none_of(address.begin(), address.end(), isForbidden)) return address;
  throw EFailAction("No mail address may hold a line break, another control character, \"<\" or \">\": " + address);
}

std::string NewMessageID() { return "<" + NewGUIDString().substr(1, 36) + "@Corvane>"; }  // without the braces

std::string ComposeContent(const TMessageContent& content) { return Module<TMimeModule>().Content(content); }
std::string ComposeHead(const TMessageHead& head) { return Module<TMimeModule>().Head(head); }

}  // namespace Brantex
