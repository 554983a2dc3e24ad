/*
 * Converts values between kinds, turns numbers into text and back, and calls object members by
 * name. A variant's FType tells its kind while FData holds it in few forms: integers, Booleans and
 * error codes share int64_t, floating-point values and dates share double, and a text is its own
 * or shared. So conversions ask mainly which form is stored, and look at FType where the same bits
 * mean something else. An object is converted through its default member, and calls by name look
 * up an id before they invoke it.
 */
#include "Platform/Variant.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "Platform/Text.h"

namespace Brantex {
namespace {

[[noreturn]] void Fail(const std::string& from, const char* to) {
  throw EConvertError("Could not convert variant of type (" + from + ") into type (" + to + ")");
}

const char* KindName(const TVariant& v) {
  if (v.IsObject()) return "Dispatch";
  if (v.IsArray()) return "Array";
  if (v.IsNull()) return "Null";
  if (v.IsText()) return "String";
  return "Value";
}

// The default rounding mode takes halves to the even neighbour: 2.5 gives 2, 3.5 gives 4.
double RoundHalfEven(double v) { return std::nearbyint(v); }

int64_t FloatToInt(double v) {
  double r = RoundHalfEven(v);
  // Written as a negation so that NaN fails too. The upper bound is excluded because 2^63 is a
  // double but no int64_t, and casting it would be undefined.
  if (!(r >= -9223372036854775808.0 && r < 9223372036854775808.0))
    throw EConvertError("Overflow while converting variant of type (Double) into type (Int64)");
  return int64_t(r);
}

// The value of an object's default member, when it has one.
TVariant DefaultValue(const std::shared_ptr<TObject>& object) {
  if (auto dispatch = Supports<IDispatch>(object)) {
    std::vector<TVariant> none;
    TVariant value = dispatch->Invoke(0, TInvokeKind::Get, none);
    // A default member that is itself an object isn't followed, so objects that lead to each other
    // can't cause endless recursion.
    if (!value.IsObject()) return value;
  }
  throw EConvertError("Could not convert variant of type (Dispatch) into type (String)");
}

}  // namespace

// The code is kept as a positive 64-bit number beyond the range of int, so ToInt raises on it.
TVariant TVariant::Missing() { return Typed(TVarType::Error, int64_t(0x80020004)); }

TVariant TVariant::Null() {
  TVariant v;
  v.FType = TVarType::Null;
  return v;
}

TVariant TVariant::Typed(TVarType type, int64_t value) {
  TVariant v(value);
  // Booleans are stored as 0 or 1, which the conversions to -1 rely on: 5 becomes 1. Other types
  // keep the value uncut, so a Byte of 300 stays 300.
  if (type == TVarType::Boolean) return TVariant(value != 0);
  v.FType = type;
  return v;
}

TVariant TVariant::Typed(TVarType type, double value) {
  // The trip through float leaves just what a Single can hold: 0.1 becomes about 0.10000000149.
  TVariant v(type == TVarType::Single ? double(float(value)) : value);
  v.FType = type;
  return v;
}

TVariant TVariant::Array(std::vector<TVariant> items) {
  auto array = std::make_shared<TVariantArray>();
  // One bound means one dimension. The size must be read before the items are moved away.
  array->Bounds = {items.size()};
  array->Items = std::move(items);
  return array;
}

bool TVariant::IsInteger() const {
  switch (FType) {
    case TVarType::SmallInt:
    case TVarType::Integer:
    case TVarType::ShortInt:
    case TVarType::Byte:
    case TVarType::Word:
    case TVarType::LongWord:
    case TVarType::Int64:
    case TVarType::UInt64:
    // An error code counts as an integer, so it also equals a plain number of the same value.
    case TVarType::Error: return true;
    default: return false;
  }
}

bool TVariant::CanConvertToString() const {
  if (IsArray()) return false;
  if (!IsObject()) return true;
  try {
    // There is no other way to know than to ask the object, so this runs its default member.
    DefaultValue(ToObject());
    return true;
  } catch (const Exception&) {
    return false;
  }
}

std::string& TVariant::OwnText() {
  // A shared text is copied first, so a change doesn't reach the other variants. The local pointer
  // keeps it alive while FData is overwritten.
  if (const auto shared = SharedText()) FData = shared->Text;
  return std::get<std::string>(FData);
}

uint64_t TVariant::HashOfText() const {
  const auto shared = SharedText();
  // 0 stands for "not yet known"; a text whose hash really is 0 is just hashed each time. Threads
  // that meet here store the same value, so no lock is needed.
  if (shared && shared->Hash != 0) return shared->Hash;
  const uint64_t hash = std::hash<std::string>()(Text());
  if (shared) shared->Hash = hash;
  return hash;
}

void TVariant::ShareText() {
  constexpr size_t kLong = 1000;
  const auto own = std::get_if<std::string>(&FData);
  // Shorter texts stay in the variant, and one that is already shared is left alone.
  if (own && own->size() >= kLong) FData = std::make_shared<const TSharedText>(std::move(*own));
}

std::shared_ptr<const TSharedText> TVariant::SharedText() const {
  const auto shared = std::get_if<std::shared_ptr<const TSharedText>>(&FData);
  return shared ? *shared : nullptr;
}

std::string TVariant::ToText() const {
  switch (FType) {
    case TVarType::Empty:
    case TVarType::Null: return {};
    case TVarType::String: return Text();
    case TVarType::Boolean: return std::get<int64_t>(FData) ? "True" : "False";
    case TVarType::Date: {
      const TDateTime date{std::get<double>(FData)};
      return date.Value >= 0 && date.Value < 1 ? TimeToStr(date) : DateTimeToStr(date);  // on day 0 it is a time of day
    }
    case TVarType::Single: {
      char text[32];
      // Written as a float, 0.1 gives "0.1"; as a double it would show digits that come from the
      // widening. to_chars adds no closing zero, hence the pair of pointers.
      auto end = std::to_chars(text, text + sizeof text, float(std::get<double>(FData))).ptr;
      return {text, end};
    }
    case TVarType::Double:
    case TVarType::Currency: return FloatToStr(std::get<double>(FData));
    // The bits lie in an int64_t, where the largest value looks like -1; the cast brings back
    // 18446744073709551615.
    case TVarType::UInt64: return std::to_string(uint64_t(std::get<int64_t>(FData)));
    case TVarType::Dispatch: return DefaultValue(ToObject()).ToText();
    case TVarType::Array: Fail("Array", "String");
    default: return std::to_string(std::get<int64_t>(FData));
  }
}

int64_t TVariant::ToInt64() const {
  // True is stored as 1 but counts as -1 in numbers.
  if (auto i = std::get_if<int64_t>(&FData)) return FType == TVarType::Boolean ? -*i : *i;
  if (auto d = std::get_if<double>(&FData)) return FloatToInt(*d);
  if (IsEmpty()) return 0;
  if (IsText()) {
    const std::string& text = Text();
    // Whole numbers come first, since a double would lose digits above 2^53. Then "2.5" gives 2
    // and "True" gives -1.
    if (auto i = TryStrToInt(text)) return *i;
    if (auto d = TryStrToFloat(text)) return FloatToInt(*d);
    if (auto b = TryStrToBool(text)) return *b ? -1 : 0;
    throw EConvertError("'" + text + "' is not a valid integer value");
  }
  // Null and an object variant without an object end in Fail, while Empty has given 0 above.
  if (IsObject() && ToObject()) return DefaultValue(ToObject()).ToInt64();
  Fail(KindName(*this), "Int64");
}

int TVariant::ToInt() const {
  int64_t v = ToInt64();
  if (v < std::numeric_limits<int>::min() || v > std::numeric_limits<int>::max())
    throw EConvertError("Overflow while converting variant into type (Integer)");
  return int(v);
}

double TVariant::ToDouble() const {
  if (FType == TVarType::UInt64) return double(uint64_t(std::get<int64_t>(FData)));
  if (auto i = std::get_if<int64_t>(&FData)) return double(FType == TVarType::Boolean ? -*i : *i);
  if (auto d = std::get_if<double>(&FData)) return *d;
  if (IsEmpty()) return 0;
  if (IsText()) {
    const std::string& text = Text();
    if (auto d = TryStrToFloat(text)) return *d;
    // Decimal digits were taken by the line above; this adds hex, so "$1F" gives 31.
    if (auto i = TryStrToInt(text)) return double(*i);
    throw EConvertError("'" + text + "' is not a valid floating point value");
  }
  if (IsObject() && ToObject()) return DefaultValue(ToObject()).ToDouble();
  Fail(KindName(*this), "Double");
}

bool TVariant::ToBool() const {
  if (auto i = std::get_if<int64_t>(&FData)) return *i != 0;
  if (auto d = std::get_if<double>(&FData)) return *d != 0;
  if (IsEmpty()) return false;
  if (IsText()) {
    // An empty text raises, unlike an Empty variant, which is false.
    if (auto b = TryStrToBool(Text())) return *b;
    throw EConvertError("'" + Text() + "' is not a valid boolean value");
  }
  if (IsObject() && ToObject()) return DefaultValue(ToObject()).ToBool();
  Fail(KindName(*this), "Boolean");
}

TDateTime TVariant::ToDateTime() const {
  if (IsText()) {
    const std::string& text = Text();
    // A number counts as a date value only when the text can't be read as a date.
    if (auto value = TryStrToDateTime(text)) return *value;
    if (auto number = TryStrToFloat(text)) return CheckedDateTime(*number);
    return StrToDateTime(text);
  }
  return CheckedDateTime(ToDouble());
}

std::shared_ptr<TObject> TVariant::ToObject() const {
  auto object = std::get_if<std::shared_ptr<TObject>>(&FData);
  return object ? *object : nullptr;
}

std::shared_ptr<TVariantArray> TVariant::ToArray() const {
  auto array = std::get_if<std::shared_ptr<TVariantArray>>(&FData);
  return array ? *array : nullptr;
}

bool TVariant::operator==(const TVariant& other) const {
  // Numbers compare across types, so Integer 2 equals Double 2.0. Two integers stay integers, as
  // doubles can't tell 2^53 from 2^53 + 1.
  if (IsNumber() && other.IsNumber())
    return IsInteger() && other.IsInteger() ? ToInt64() == other.ToInt64() : ToDouble() == other.ToDouble();
  // Texts are compared by content because one may be shared and the other not. A Date never equals
  // a Double, even with the same value inside.
  return FType == other.FType && (IsText() ? Text() == other.Text() : FData == other.FData);
}

std::string FloatToStr(double value) {
  if (std::isnan(value)) return "NAN";
  if (std::isinf(value)) return value < 0 ? "-INF" : "INF";
  // This also catches negative zero, which would print as "-0".
  if (value == 0) return "0";
  char text[64];
  // Fifteen digits hide the noise of binary fractions: 0.1 + 0.2 gives "0.3".
  auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, 15).ptr;
  std::string out(text, end);
  size_t e = out.find('e');
  if (e == out.npos) return out;
  int exponent = std::stoi(out.substr(e + 1));
  // Longer whole numbers, such as times in microseconds, keep their last digits as far as a double knows them.
  constexpr double kExact = 1ll << 53;
  double shown = 0;
  std::from_chars(text, end, shown);
  // 1234567890123456 comes out as 1.23456789012346e+15, which reads back as another number, so all
  // its digits are written. 1e15 reads back unchanged and stays "1E15".
  const bool isCut = std::abs(value) < kExact && value == std::trunc(value) && shown != value;
  if (exponent >= 0 && (exponent < 15 || isCut)) {
    end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 0).ptr;
    return {text, end};
  }
  // Going through an int drops the plus sign and leading zeros: "1e-05" becomes "1E-5".
  return out.substr(0, e) + "E" + std::to_string(exponent);
}

std::optional<int64_t> TryStrToInt(std::string_view text, bool hex) {
  text = Text::Trim(text);
  bool minus = !text.empty() && text[0] == '-';
  // The sign is taken off so that the digits fit an unsigned number. from_chars then refuses a
  // second minus, as in "--5".
  if (!text.empty() && (text[0] == '-' || text[0] == '+')) text.remove_prefix(1);
  int base = 10;
  if (hex && text.size() > 1 && text[0] == '$') base = 16, text.remove_prefix(1);
  else if (hex && text.size() > 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) base = 16, text.remove_prefix(2);
  uint64_t value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
  if (text.empty() || error != std::errc() || end != text.data() + text.size()) return {};
  // With a minus the limit is one higher, so the lowest int64_t can be read. Hex may fill all 64
  // bits: "$FFFFFFFFFFFFFFFF" is -1.
  if (base == 10 && value > uint64_t(std::numeric_limits<int64_t>::max()) + minus) return {};
  return int64_t(minus ? 0 - value : value);
}

std::optional<double> TryStrToFloat(std::string_view text) {
  text = Text::Trim(text);
  if (!text.empty() && text[0] == '+') text.remove_prefix(1);
  // from_chars would also accept "inf" and "nan", but no leading plus, which is why that is
  // removed above.
  if (text.empty() || text.find_first_not_of("0123456789.eE+-") != text.npos) return {};
  double value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // A number beyond the range, such as "1e999", gives nothing, as does a rest like that of
  // "1.2.3".
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return value;
}

std::optional<bool> TryStrToBool(std::string_view text) {
  text = Text::Trim(text);
  if (Text::Same(text, "true")) return true;
  if (Text::Same(text, "false")) return false;
  if (auto number = TryStrToFloat(text)) return *number != 0;
  return {};
}

// The code is the index into these texts, so their order must be that of TCode, and a new code
// needs its text in the same place.
EDispatchError::EDispatchError(TCode code, const std::string& message)
    : Exception(!message.empty() ? message
                                 : std::array<const char*, 7>{"Member not found", "Invalid number of parameters", "Type mismatch",
                                                              "Unknown name", "This object does not support named arguments",
                                                              "Unspecified error", "Invalid index"}[code]),
      Code(code) {}

namespace {
TVariant InvokeByName(const TVariant& object, std::string_view name, TInvokeKind kind, std::vector<TVariant>& arguments) {
  auto dispatch = object.ToObject<IDispatch>();
  // The pointer is null both for a value that is no object and for an object without IDispatch.
  if (!dispatch) throw EDispatchError(EDispatchError::TypeMismatch, "Variant does not reference an automation object");
  int id = dispatch->GetIDOfName(name);
  if (id == -1) throw EDispatchError(EDispatchError::UnknownName, "Method '" + std::string(name) + "' not supported by automation object");
  return dispatch->Invoke(id, kind, arguments);
}
}  // namespace

// The arguments are this call's own copy, so changes that Invoke makes to the vector don't reach
// the caller.
TVariant DispatchGet(const TVariant& object, std::string_view name, std::vector<TVariant> arguments) {
  return InvokeByName(object, name, TInvokeKind::Get, arguments);
}

TVariant DispatchCall(const TVariant& object, std::string_view name, std::vector<TVariant> arguments) {
  return InvokeByName(object, name, TInvokeKind::Method, arguments);
}

}  // namespace Brantex
