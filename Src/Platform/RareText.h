#pragma once
#include <memory>
#include <string>

namespace Brantex {

// A text that is empty in nearly all objects of its class: it takes the room of a pointer then.
class TRareText {
 public:
  TRareText& operator=(const std::string& text) {
    FText = text.empty() ? nullptr : std::make_unique<std::string>(text);
    return *this;
  }
  const std::string& Get() const {
    static const std::string none;
    return FText ? *FText : none;
  }
  operator const std::string&() const { return Get(); }
  bool empty() const { return !FText; }
  void clear() { FText.reset(); }

 private:
  std::unique_ptr<std::string> FText;
};

}  // namespace Brantex
