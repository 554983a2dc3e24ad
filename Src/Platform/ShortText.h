#pragma once
#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>

namespace Brantex {

// A text that is seldom longer than a GUID, such as an ID. It lies in its record itself, so that records with many of them are quickly made and freed.
class TShortText {
 public:
  TShortText() = default;
  TShortText(std::string_view text) {
    if (text.size() <= FChars.size()) {
      if (!text.empty()) std::memcpy(FChars.data(), text.data(), text.size());
      FSize = uint8_t(text.size());
    } else {
      FLong = std::make_shared<const std::string>(text);
    }
  }
  TShortText(const std::string& text) : TShortText(std::string_view(text)) {}
  TShortText(const char* text) : TShortText(std::string_view(text)) {}

  std::string_view View() const { return FLong ? std::string_view(*FLong) : std::string_view(FChars.data(), FSize); }
  operator std::string_view() const { return View(); }
  operator std::string() const { return std::string(View()); }
  bool empty() const { return !FLong && FSize == 0; }
  friend bool operator==(const TShortText& a, const TShortText& b) { return a.View() == b.View(); }
  friend bool operator==(const TShortText& a, std::string_view b) { return a.View() == b; }
  friend bool operator==(const TShortText& a, const std::string& b) { return a.View() == b; }
  friend bool operator==(const TShortText& a, const char* b) { return a.View() == b; }

 private:
  std::array<char, 39> FChars;  // the first FSize of them
  uint8_t FSize = 0;
  std::shared_ptr<const std::string> FLong;
};

}  // namespace Brantex
