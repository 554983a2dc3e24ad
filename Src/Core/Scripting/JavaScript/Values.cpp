#include "Core/Scripting/JavaScript/Values.h"

#include "Platform/Text.h"

namespace Brantex::JS {

TJSText::TJSText(std::string_view text) {
  std::u16string units = Text::ToUtf16(text);
  FString = JSStringCreateWithCharacters(reinterpret_cast<const JSChar*>(units.data()), units.size());
}

std::string TextOf(JSStringRef string) {
  return Text::FromUtf16({reinterpret_cast<const char16_t*>(JSStringGetCharactersPtr(string)), JSStringGetLength(string)});
}

std::string TextOf(JSContextRef context, JSValueRef value) {
  JSStringRef string = JSValueToStringCopy(context, value, nullptr);
  if (!string) return {};
  std::string text = TextOf(string);
  JSStringRelease(string);
  return text;
}

JSValueRef GetProperty(JSContextRef context, JSValueRef object, const char* name) {
  if (!JSValueIsObject(context, object)) return JSValueMakeUndefined(context);
  return JSObjectGetProperty(context, JSValueToObject(context, object, nullptr), TJSText(name), nullptr);
}

// Both sides count local time.
JSValueRef DateToJS(JSContextRef context, TDateTime date) {
  TDateParts p = DecodeDateTime(date);
  JSValueRef parts[7];
  int numbers[] = {p.Year, p.Month - 1, p.Day, p.Hour, p.Minute, p.Second, p.Millisecond};
  for (size_t i = 0; i < 7; ++i) parts[i] = JSValueMakeNumber(context, numbers[i]);
  return JSObjectMakeDate(context, 7, parts, nullptr);
}

TDateTime DateFromJS(JSContextRef context, JSObjectRef date) {
  auto part = [&](const char* name) {
    auto method = JSValueToObject(context, GetProperty(context, date, name), nullptr);
    return int(JSValueToNumber(context, JSObjectCallAsFunction(context, method, date, 0, nullptr, nullptr), nullptr));
  };
  return EncodeDateTime(part("getFullYear"), part("getMonth") + 1, part("getDate"), part("getHours"), part("getMinutes"),
                        part("getSeconds"), part("getMilliseconds"));
}

}  // namespace Brantex::JS
