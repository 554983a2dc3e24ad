#include "Platform/Format.h"

#include <charconv>
#include <cmath>

#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr int kMostPadding = 1000000;  // a pattern may come from outside

// A number as its decimal digits: 0.Digits * 10^Point.
struct TDecimal {
  bool Negative = false;
  std::string Digits;
  int Point = 0;

  explicit TDecimal(double value) : Negative(value < 0) {
    char text[64];
    std::string_view s(text,
                       size_t(std::to_chars(text, text + sizeof text, std::fabs(value), std::chars_format::scientific, 17).ptr - text));
    size_t e = s.find('e');
    Digits = std::string(s.substr(0, 1)) + std::string(s.substr(2, e - 2));
    Point = std::stoi(std::string(s.substr(e + 1))) + 1;
  }

  // Keeps the first `count` digits; a half is rounded away from zero, as people expect of amounts.
  void Round(int count) {
    if (count < 0) Digits.clear();
    if (count >= 0 && count < int(Digits.size())) {
      bool up = Digits[size_t(count)] >= '5';
      Digits.resize(size_t(count));
      int i = count - 1;
      for (; up && i >= 0 && Digits[size_t(i)] == '9'; --i) Digits[size_t(i)] = '0';
      if (up && i >= 0) ++Digits[size_t(i)];
      else if (up) Digits.insert(0, 1, '1'), ++Point;
    }
    if (Digits.find_first_not_of('0') == Digits.npos) Negative = false;
  }

  char Digit(int index) const { return index >= 0 && index < int(Digits.size()) ? Digits[size_t(index)] : '0'; }
};

std::string Fixed(double value, int decimals, std::string_view thousands = {}, std::string_view money = {}) {
  TDecimal d(value);
  d.Round(d.Point + decimals);
  std::string out = (d.Negative ? "-" : "") + std::string(money);
  if (d.Point <= 0) out += '0';
  for (int i = 0; i < d.Point; ++i) {
    if (i > 0 && (d.Point - i) % 3 == 0) out += thousands;
    out += d.Digit(i);
  }
  if (decimals > 0) out += '.';
  for (int i = 0; i < decimals; ++i) out += d.Digit(d.Point + i);
  return out;
}

std::string Scientific(double value, int digits) {
  TDecimal d(value);
  d.Round(digits);
  std::string out = (d.Negative ? "-" : "") + std::string(1, d.Digit(0));
  if (digits > 1) out += '.';
  for (int i = 1; i < digits; ++i) out += d.Digit(i);
  int exponent = value == 0 ? 0 : d.Point - 1;
  std::string power = std::to_string(std::abs(exponent));
  return out + (exponent < 0 ? "E-" : "E+") + std::string(3 - std::min<size_t>(3, power.size()), '0') + power;
}

std::string General(double value, int digits) {
  TDecimal d(value);
  d.Round(digits);
  while (!d.Digits.empty() && d.Digits.back() == '0') d.Digits.pop_back();
  int length = int(d.Digits.size());
  if (length == 0) return "0";
  if (d.Point <= digits && d.Point > -5) return Fixed(value, std::max(0, length - d.Point));
  std::string out = (d.Negative ? "-" : "") + d.Digits.substr(0, 1);
  if (length > 1) out += '.' + d.Digits.substr(1);
  return out + 'E' + std::to_string(d.Point - 1);
}

class TFormatter {
 public:
  TFormatter(std::string_view pattern, const std::vector<TVariant>& arguments) : FPattern(pattern), FArguments(arguments) {}

  std::string Run() {
    std::string out;
    while (FPos < FPattern.size()) {
      size_t next = std::min(FPattern.find('%', FPos), FPattern.size());
      out.append(FPattern.substr(FPos, next - FPos));
      FPos = next + 1;
      if (next == FPattern.size()) break;
      if (Take('%')) out += '%';
      else out += Field(next);
    }
    return out;
  }

 private:
  [[noreturn]] void Invalid(size_t start) const {
    throw EConvertError("Format '" + std::string(FPattern.substr(start)) + "' invalid or incompatible with argument");
  }

  bool Take(char c) { return FPos < FPattern.size() && FPattern[FPos] == c && ++FPos; }

  const TVariant& NextArgument() {
    if (FArgument >= FArguments.size()) throw EConvertError("No argument for format '" + std::string(FPattern) + "'");
    return FArguments[FArgument++];
  }

  // A number of the pattern or, for a "*", of the arguments; -1 when there is none.
  int Number(size_t start) {
    int64_t value = -1;
    if (Take('*')) value = NextArgument().ToInt64();
    else {
      for (; FPos < FPattern.size() && FPattern[FPos] >= '0' && FPattern[FPos] <= '9'; ++FPos) {
        value = std::min<int64_t>(std::max<int64_t>(value, 0) * 10 + (FPattern[FPos] - '0'), kMostPadding + 1);
      }
    }
    if (value > kMostPadding || value < -1) Invalid(start);
    return int(value);
  }

  std::string Field(size_t start) {
    bool left = Take('-');
    int width = Number(start);
    if (!left && Take(':')) {
      FArgument = size_t(std::max(width, 0));
      left = Take('-');
      width = Number(start);
    }
    int precision = Take('.') ? std::max(Number(start), 0) : -1;
    if (FPos >= FPattern.size()) Invalid(start);
    char kind = char(FPattern[FPos++] | 0x20);
    if (std::string_view("duxfnmegs").find(kind) == std::string_view::npos) Invalid(start);
    std::string text = Value(kind, precision, NextArgument());
    size_t length = Text::Length(text);
    if (width > int(length)) text.insert(left ? text.size() : 0, size_t(width) - length, ' ');
    return text;
  }

  static std::string Value(char kind, int precision, const TVariant& argument) {
    if (kind == 's') return precision < 0 ? argument.ToText() : Text::SubString(argument.ToText(), 1, precision);
    if (kind == 'd' || kind == 'u' || kind == 'x') return Integer(kind, precision, argument);
    double value = argument.ToDouble();
    if (!std::isfinite(value)) return FloatToStr(value);
    int decimals = precision < 0 ? 2 : std::min(precision, 18), digits = precision < 0 ? 15 : std::clamp(precision, 1, 18);
    switch (kind) {
      case 'f': return Fixed(value, decimals);
      case 'n': return Fixed(value, decimals, ",");
      case 'm': return Fixed(value, decimals, ",", "$");
      case 'e': return Scientific(value, digits);
      default: return General(value, digits);
    }
  }

  static std::string Integer(char kind, int precision, const TVariant& argument) {
    int64_t value = argument.ToInt64();
    bool wide = argument.Type() == TVarType::Int64 || argument.Type() == TVarType::UInt64 || value != int32_t(value);
    bool minus = kind == 'd' && value < 0 && argument.Type() != TVarType::UInt64;
    uint64_t amount = minus ? 0 - uint64_t(value) : kind != 'd' && !wide ? uint32_t(value) : uint64_t(value);
    char digits[24];
    std::string text(digits, std::to_chars(digits, digits + sizeof digits, amount, kind == 'x' ? 16 : 10).ptr);
    if (precision > int(text.size())) text.insert(0, size_t(precision) - text.size(), '0');
    return (minus ? "-" : "") + Text::Upper(text);
  }

  std::string_view FPattern;
  const std::vector<TVariant>& FArguments;
  size_t FPos = 0, FArgument = 0;
};

}  // namespace

std::string Format(std::string_view pattern, const std::vector<TVariant>& arguments) { return TFormatter(pattern, arguments).Run(); }

}  // namespace Brantex
