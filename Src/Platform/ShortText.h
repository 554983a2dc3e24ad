#pragma once
#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace Brantex {

// A text that is seldom longer than a GUID, such as an ID. It lies in its record itself, so that records with many of them are quickly made and freed.
class TShortText {
 public:
  TShortText() = default;
  TShortText(std::string_view text) {
    if (text.size() <= FChars.size()) {
      FSize = uint8_t(text.size());
      if (!text.empty()) std::memcpy(FChars.data(), text.data(), text.size());
    } else {
      FSize = kLong;
      SetLong(new std::string(text));
    }
  }
  TShortText(const std::string& text) : TShortText(std::string_view(text)) {}
  TShortText(const char* text) : TShortText(std::string_view(text)) {}
  TShortText(const TShortText& other) : TShortText(other.View()) {}
  TShortText(TShortText&& other) noexcept : FChars(other.FChars), FSize(std::exchange(other.FSize, 0)) {}
  TShortText& operator=(TShortText other) noexcept {
    std::swap(FChars, other.FChars);
    std::swap(FSize, other.FSize);
    return *this;
  }
  ~TShortText() {
    if (FSize == kLong) delete Long();
  }

  std::string_view View() const { return FSize == kLong ? std::string_view(*Long()) : std::string_view(FChars.data(), FSize); }
  operator std::string_view() const { return View(); }
  operator std::string() const { return std::string(View()); }
  bool empty() const { return FSize == 0; }
  friend bool operator==(const TShortText& a, const TShortText& b) { return a.View() == b.View(); }
  friend bool operator==(const TShortText& a, std::string_view b) { return a.View() == b; }
  friend bool operator==(const TShortText& a, const std::string& b) { return a.View() == b; }
  friend bool operator==(const TShortText& a, const char* b) { return a.View() == b; }

 private:
  static constexpr uint8_t kLong = 255;  // the text lies elsewhere, and a pointer to it here
  void SetLong(const std::string* text) { std::memcpy(FChars.data(), &text, sizeof text); }
  const std::string* Long() const {
    const std::string* text;
    std::memcpy(&text, FChars.data(), sizeof text);
    return text;
  }
  std::array<char, 39> FChars;  // the first FSize of them
  uint8_t FSize = 0;
};

}  // namespace Brantex
