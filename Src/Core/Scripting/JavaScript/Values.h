#pragma once
#include <JavaScriptCore/JavaScript.h>

#include <string>
#include <string_view>

#include "Platform/Variant.h"

namespace Brantex::JS {

// A text for the interpreter, freed with the scope.
class TJSText {
 public:
  explicit TJSText(std::string_view text);
  ~TJSText() { JSStringRelease(FString); }
  TJSText(const TJSText&) = delete;
  operator JSStringRef() const { return FString; }

 private:
  JSStringRef FString;
};

std::string TextOf(JSStringRef string);
std::string TextOf(JSContextRef context, JSValueRef value);                         // as String(value); empty when that fails
JSValueRef GetProperty(JSContextRef context, JSValueRef object, const char* name);  // undefined when there is none

JSValueRef DateToJS(JSContextRef context, TDateTime date);
TDateTime DateFromJS(JSContextRef context, JSObjectRef date);

}  // namespace Brantex::JS
