#include "Core/Scripting/VBScript/Values.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "Core/Process/FromWindows.h"
#include "Core/Scripting/DispatchWrapper.h"
#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex::VB {
namespace {

bool IsText(const TVariant& v) { return v.IsText(); }
bool IsInCalendar(double days) { return days >= -693593 && days < 2958466; }  // the years 1 to 9999
bool IsSmallWhole(TVarType type) { return type == TVarType::SmallInt || type == TVarType::Integer; }

// An operand of arithmetic. The type is Byte, SmallInt, Integer, Single, Double, Currency or Date.
struct TNumber {
  TVarType Type;
  int64_t Whole;
  double Real;
  bool IsWhole() const { return Type == TVarType::Byte || IsSmallWhole(Type); }
};

TNumber WholeNumber(TVarType type, int64_t value) { return {type, value, double(value)}; }

TNumber NumberOf(const TVariant& v) {
  switch (v.Type()) {
    case TVarType::Empty: return WholeNumber(TVarType::SmallInt, 0);
    case TVarType::Null: Fail(InvalidUseOfNull);
    case TVarType::Boolean:
    case TVarType::ShortInt: return WholeNumber(TVarType::SmallInt, v.ToInt64());
    case TVarType::Byte:
    case TVarType::SmallInt:
    case TVarType::Integer: return WholeNumber(v.Type(), v.ToInt64());
    case TVarType::Word: return WholeNumber(TVarType::Integer, v.ToInt64());
    case TVarType::LongWord:
    case TVarType::Int64:
    case TVarType::UInt64: {
      double real = v.ToDouble();
      bool fits = real >= std::numeric_limits<int>::min() && real <= std::numeric_limits<int>::max();
      return fits ? WholeNumber(TVarType::Integer, v.ToInt64()) : TNumber{TVarType::Double, 0, real};
    }
    case TVarType::Single:
    case TVarType::Double:
    case TVarType::Currency:
    case TVarType::Date: return {v.Type(), 0, v.ToDouble()};
    case TVarType::String: {
      auto number = TryNumber(v.Text());
      if (!number) Fail(TypeMismatch, "[string: \"" + v.Text() + "\"]");
      return {TVarType::Double, 0, *number};
    }
    case TVarType::Dispatch: return NumberOf(ValueOf(v));
    default: Fail(TypeMismatch);
  }
}

int LongOf(const TNumber& n) {
  if (n.IsWhole()) return int(n.Whole);
  double rounded = std::nearbyint(n.Real);
  if (!(rounded >= std::numeric_limits<int>::min() && rounded <= std::numeric_limits<int>::max())) Fail(Overflow);
  return int(rounded);
}

// Sums, differences and products.
TVariant Combine(TOperator op, const TNumber& l, const TNumber& r) {
  if (l.IsWhole() && r.IsWhole()) {
    TVarType type = l.Type == TVarType::Integer || r.Type == TVarType::Integer ? TVarType::Integer
                    : l.Type == TVarType::Byte && r.Type == TVarType::Byte     ? TVarType::Byte
                                                                               : TVarType::SmallInt;
    int64_t value = op == TOperator::Add ? l.Whole + r.Whole : op == TOperator::Subtract ? l.Whole - r.Whole : l.Whole * r.Whole;
    return Whole(value, type);
  }
  double value = op == TOperator::Add ? l.Real + r.Real : op == TOperator::Subtract ? l.Real - r.Real : l.Real * r.Real;
  auto is = [&](TVarType type) { return l.Type == type || r.Type == type; };
  if (op != TOperator::Multiply && is(TVarType::Date))
    return Real(value, op == TOperator::Subtract && l.Type == r.Type ? TVarType::Double : TVarType::Date);
  if (is(TVarType::Double) || is(TVarType::Date)) return Real(value);
  if (is(TVarType::Currency)) return is(TVarType::Single) ? Real(value) : Real(std::nearbyint(value * 10000) / 10000, TVarType::Currency);
  return Real(value, is(TVarType::Integer) ? TVarType::Double : TVarType::Single);
}

TVariant Divide(TOperator op, const TNumber& l, const TNumber& r) {
  if (op == TOperator::Divide) {
    if (r.Real == 0) Fail(DivisionByZero);
    return Real(l.Real / r.Real);
  }
  int64_t dividend = LongOf(l), divisor = LongOf(r);
  if (divisor == 0) Fail(DivisionByZero);
  bool small = l.IsWhole() && r.IsWhole() && l.Type != TVarType::Integer && r.Type != TVarType::Integer;
  return Whole(op == TOperator::IntDivide ? dividend / divisor : dividend % divisor, small ? TVarType::SmallInt : TVarType::Integer);
}

TVariant Power(const TNumber& l, const TNumber& r) {
  if (l.Real == 0 && r.Real < 0) Fail(InvalidCall);
  double value = std::pow(l.Real, r.Real);
  if (std::isnan(value)) Fail(InvalidCall);
  return Real(value);
}

int64_t Bits(TOperator op, int64_t l, int64_t r) {
  switch (op) {
    case TOperator::And: return l & r;
    case TOperator::Or: return l | r;
    case TOperator::Xor: return l ^ r;
    case TOperator::Eqv: return ~(l ^ r);
    default: return ~l | r;  // Imp
  }
}

TVariant BitsResult(int64_t value, bool isBoolean, bool isSmall) {
  if (isBoolean) return TVariant(value != 0);
  return isSmall ? TVariant::Typed(TVarType::SmallInt, value) : TVariant(int(value));
}

// With one side unknown the result is known only where the other side decides it.
TVariant LogicWithNull(TOperator op, const TVariant& left, const TVariant& right) {
  if (left.IsNull() && right.IsNull()) return TVariant::Null();
  const TVariant& known = left.IsNull() ? right : left;
  int bits = LongOf(NumberOf(known));
  if (op == TOperator::And && bits == 0) return known;
  if (op == TOperator::Or && bits == -1) return known;
  if (op == TOperator::Imp && (left.IsNull() ? bits == -1 : bits == 0)) return TVariant(true);
  return TVariant::Null();
}

TVariant Logic(TOperator op, const TVariant& left, const TVariant& right) {
  if (left.IsNull() || right.IsNull()) return LogicWithNull(op, left, right);
  if (left.IsBoolean() && right.IsBoolean()) return TVariant(Bits(op, left.ToInt64(), right.ToInt64()) != 0);
  auto bits = [](const TVariant& v, TVarType& type) {
    if (IsText(v)) {
      if (auto flag = TryStrToBool(v.Text()); flag && !TryNumber(v.Text())) return type = TVarType::Boolean, *flag ? -1 : 0;
    }
    TNumber n = NumberOf(v);
    type = n.Type;
    return LongOf(n);
  };
  TVarType leftType, rightType;
  int64_t l = bits(left, leftType), r = bits(right, rightType);
  auto isSmall = [](TVarType type) { return type == TVarType::Byte || type == TVarType::SmallInt || type == TVarType::Boolean; };
  return BitsResult(Bits(op, l, r), leftType == TVarType::Boolean && rightType == TVarType::Boolean,
                    isSmall(leftType) && isSmall(rightType));
}

int Sign(double l, double r) { return l < r ? -1 : l > r; }

char Slash(char c) { return c == '\\' ? '/' : c; }

// "/srv/keep" and folder & "\keep". Names that the script itself writes needn't be whole paths: rest = "keep\a.txt".
bool AreSamePath(std::string_view left, std::string_view right, bool hasLiteral) {
  if (left.size() != right.size() || left.size() < 3) return false;  // "/n" is no "\n"
  const auto [l, r] = std::ranges::mismatch(left, right);
  return Slash(*l) == Slash(*r) && std::ranges::equal(left, right, {}, Slash, Slash) &&
         (hasLiteral || TPathUtils::IsPathOfHere(left) || TPathUtils::IsPathOfHere(right));
}

int OrderAsPaths(std::string_view left, std::string_view right, bool hasLiteral) {
  const int order = left.compare(right);
  return order != 0 && AreSamePath(left, right, hasLiteral) ? 0 : order;
}

int OrderWithText(const TVariant& number, const TVariant& text, bool numberIsLiteral, bool textIsLiteral) {
  if (textIsLiteral && !numberIsLiteral) return TextOf(number).compare(text.Text());
  if (!numberIsLiteral) return -1;
  if (number.IsBoolean()) return int(BoolOf(text)) - int(number.ToBool());  // True counts as -1
  return Sign(number.ToDouble(), NumberOf(text).Real);
}

const char* const kMonths[] = {"january", "february", "march",     "april",   "may",      "june",
                               "july",    "august",   "september", "october", "november", "december"};

int MonthOf(std::string_view word) {
  std::string lower = Text::Lower(word);
  for (int i = 0; i < 12 && lower.size() >= 3; ++i) {
    if (std::string_view(kMonths[i]).starts_with(lower)) return i + 1;
  }
  return 0;
}

std::vector<std::string_view> Words(std::string_view text) {
  std::vector<std::string_view> out;
  for (size_t pos = 0; (pos = text.find_first_not_of(" ,-/", pos)) != text.npos;) {
    size_t end = std::min(text.find_first_of(" ,-/", pos), text.size());
    out.push_back(text.substr(pos, end - pos));
    pos = end;
  }
  return out;
}

}  // namespace

void Fail(int number, std::string_view about) {
  const std::string how = number == NoSuchMember ? FromWindows::HowHere(FromWindows::TKind::Call, about) : "";
  EScriptError error(number, ScriptErrorText(number, about) + (how.empty() ? "" : ". " + how), "VBScript runtime error");
  error.IsForWindows = !how.empty();  // where RegRead gives nothing, another folder is meant by what follows
  throw error;
}

TVariant InvokeMember(IDispatch& object, std::string_view name, int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  try {
    TVariant result = object.Invoke(id, kind, arguments);
    const bool isBare = result.IsObject() && result.ToObject() && !result.ToObject<IDispatch>();
    return isBare ? WrapForScript(result) : result;
  } catch (const EDispatchError& e) {
    if (e.Code == EDispatchError::BadParamCount) Fail(WrongArgumentCount, name);
    if (e.Code == EDispatchError::TypeMismatch) Fail(TypeMismatch, name);
    throw;
  }
}

TVariant Missing() { return TVariant::Missing(); }
bool IsMissing(const TVariant& value) { return value == TVariant::Missing(); }

TVariant ValueOf(const TVariant& value) {
  if (!value.IsObject()) return value;
  auto dispatch = value.ToObject<IDispatch>();
  if (!dispatch) Fail(value.ToObject() ? NoSuchMember : ObjectNotSet);
  std::vector<TVariant> none;
  try {
    TVariant inner = dispatch->Invoke(0, TInvokeKind::Get, none);
    if (inner.IsObject()) Fail(NoSuchMember);
    return inner;
  } catch (const EDispatchError& e) {
    if (e.Code != EDispatchError::MemberNotFound) throw;
    Fail(NoSuchMember);
  }
}

// An exponent has a sign and two digits: 1E+20, 1.5E-07. A single shows the seven digits that it is sure of.
static std::string RealText(const TVariant& value) {
  if (value.Type() == TVarType::Single) {
    char digits[32];
    return Text::Upper({digits, std::to_chars(digits, std::end(digits), value.ToDouble(), std::chars_format::general, 7).ptr});
  }
  std::string text = value.ToText();
  size_t exponent = text.find('E') + 1;
  if (exponent == 0) return text;
  if (text[exponent] != '-') text.insert(exponent, "+");
  if (text.size() - exponent == 2) text.insert(exponent + 1, "0");
  return text;
}

const std::string& TextOf(const TVariant& value, std::string& room) {
  switch (value.Type()) {
    case TVarType::String: return value.Text();
    case TVarType::Single:
    case TVarType::Double: return room = RealText(value);
    case TVarType::Null: Fail(InvalidUseOfNull);
    case TVarType::Array:
    case TVarType::Error: Fail(TypeMismatch);
    case TVarType::Dispatch: return room = TextOf(ValueOf(value));
    default: return room = value.ToText();
  }
}

std::string TextOf(const TVariant& value) {
  std::string room;
  const std::string& text = TextOf(value, room);
  return &text == &room ? std::move(room) : text;
}

double DoubleOf(const TVariant& value) { return NumberOf(value).Real; }
int LongOf(const TVariant& value) {
  return value.Type() == TVarType::Integer || value.Type() == TVarType::SmallInt ? int(value.ToInt64()) : LongOf(NumberOf(value));
}

bool BoolOf(const TVariant& value) {
  if (value.IsBoolean()) return value.ToBool();
  if (IsText(value)) {
    for (const bool flag : {true, false}) {
      const std::string_view name = flag ? "#true#" : "#false#";
      if (Text::Same(value.Text(), name) || Text::Same(value.Text(), name.substr(1, name.size() - 2))) return flag;
    }
  }
  return NumberOf(value).Real != 0;
}

bool IsTrue(const TVariant& condition) { return !condition.IsNull() && BoolOf(condition); }

TDateTime DateOf(const TVariant& value) {
  if (IsText(value)) {
    if (auto date = TryDate(value.Text())) return *date;
    if (auto number = TryNumber(value.Text())) return Real(*number, TVarType::Date).ToDateTime();
    Fail(TypeMismatch, "[string: \"" + value.Text() + "\"]");
  }
  return Real(NumberOf(value).Real, TVarType::Date).ToDateTime();
}

std::optional<double> TryNumber(std::string_view text) {
  text = Text::Trim(text);
  if (auto number = TryStrToFloat(text)) return number;
  if (text.size() > 2 && text[0] == '&') {
    bool hex = text[1] == 'H' || text[1] == 'h';
    if (!hex && text[1] != 'O' && text[1] != 'o') return {};
    if (text.back() == '&') text.remove_suffix(1);
    uint32_t value = 0;
    auto [end, error] = std::from_chars(text.data() + 2, text.data() + text.size(), value, hex ? 16 : 8);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return double(int32_t(value));
  }
  // Thousands may be parted by commas.
  size_t comma = text.find(','), point = std::min(text.find('.'), text.size());
  if (comma == text.npos || comma == 0 || comma > 4 || comma > point) return {};
  for (size_t i = comma; i < point; i += 4) {
    if (text[i] != ',' || i + 4 > point) return {};
  }
  return TryStrToFloat(Text::Replace(text, ",", ""));
}

std::optional<TDateTime> TryDate(std::string_view text) {
  if (auto date = TryStrToDateTime(text)) return date;
  int month = 0;
  std::vector<int> numbers;
  std::string time;
  for (std::string_view word : Words(text)) {
    if (word.find(':') != word.npos) time = word;
    else if (Text::Same(word, "am") || Text::Same(word, "pm")) time.append(" ").append(word);
    else if (auto number = TryStrToInt(word, false)) numbers.push_back(int(*number));
    else if (month == 0 && MonthOf(word)) month = MonthOf(word);
    else return {};
  }
  if (month == 0 && numbers.size() == 3 && numbers[0] > 12) {  // the day first, as it can't be the month
    month = numbers[1];
    numbers.erase(numbers.begin() + 1);
  }
  if (month == 0 && numbers.size() == 2 && text.find_first_of("/-") != text.npos) {  // 1/5 and 1/2026
    month = numbers[0];
    numbers.erase(numbers.begin());
  }
  if (month == 0 || numbers.empty() || numbers.size() > 2) return {};
  if (numbers.size() == 1)
    numbers.insert(numbers[0] > 31 ? numbers.begin() : numbers.end(), numbers[0] > 31 ? 1 : DecodeDateTime(Now()).Year);
  int day = numbers[0], year = numbers[1];
  if (day > 31) std::swap(day, year);
  if (year < 100) year += year < 50 ? 2000 : 1900;
  return TryStrToDateTime(std::to_string(year) + "-" + std::to_string(month) + "-" + std::to_string(day) +
                          (time.empty() ? "" : " " + time));
}

TVariant Whole(int64_t value, TVarType least) {
  if (least == TVarType::Byte && value >= 0 && value <= 255) return TVariant::Typed(TVarType::Byte, value);
  if (least != TVarType::Integer && value == int16_t(value)) return TVariant::Typed(TVarType::SmallInt, value);
  if (value == int32_t(value)) return TVariant(int(value));
  return TVariant(double(value));
}

TVariant Real(double value, TVarType type) {
  constexpr double kCurrencyLimit = 922337203685477.5807;
  if (!std::isfinite(value) || (type == TVarType::Currency && std::fabs(value) > kCurrencyLimit)) Fail(Overflow);
  if (type == TVarType::Date && !IsInCalendar(value)) Fail(Overflow);
  return type == TVarType::Date ? TVariant(TDateTime{value}) : TVariant::Typed(type, value);
}

TVariant Calculate(TOperator op, const TVariant& left, const TVariant& right) {
  if (op == TOperator::Concat) {
    if (left.IsNull() && right.IsNull()) return TVariant::Null();
    std::string leftRoom, rightRoom;
    const std::string& l = left.IsNull() ? leftRoom : TextOf(left, leftRoom);
    const std::string& r = right.IsNull() ? rightRoom : TextOf(right, rightRoom);
    std::string out;
    out.reserve(l.size() + r.size());
    return TVariant(std::move(out.append(l).append(r)));
  }
  if (left.IsObject() || right.IsObject()) return Calculate(op, ValueOf(left), ValueOf(right));
  if (op >= TOperator::And && op <= TOperator::Imp) return Logic(op, left, right);
  if (left.IsNull() || right.IsNull()) return TVariant::Null();
  if (op == TOperator::Add && (IsText(left) || IsText(right))) {
    if (IsText(left) && IsText(right)) return Calculate(TOperator::Concat, left, right);
    if (left.IsEmpty()) return right;
    if (right.IsEmpty()) return left;
  }
  TNumber l = NumberOf(left), r = NumberOf(right);
  switch (op) {
    case TOperator::Add:
    case TOperator::Subtract:
    case TOperator::Multiply: return Combine(op, l, r);
    case TOperator::Power: return Power(l, r);
    default: return Divide(op, l, r);
  }
}

TVariant Negative(const TVariant& value) {
  if (value.IsNull()) return value;
  TNumber n = NumberOf(value);
  return n.IsWhole() ? Whole(-n.Whole, n.Type == TVarType::Byte ? TVarType::SmallInt : n.Type) : Real(-n.Real, n.Type);
}

TVariant Not(const TVariant& value) {
  if (value.IsNull()) return value;
  if (value.IsBoolean()) return TVariant(!value.ToBool());
  if (value.IsObject()) return Not(ValueOf(value));
  if (IsText(value) && !TryNumber(value.Text())) return TVariant(!BoolOf(value));
  TNumber n = NumberOf(value);
  return BitsResult(~int64_t(LongOf(n)), false, n.IsWhole() && n.Type != TVarType::Integer);
}

std::optional<int> Order(const TVariant& left, const TVariant& right, bool leftIsLiteral, bool rightIsLiteral) {
  if (IsSmallWhole(left.Type()) && IsSmallWhole(right.Type())) {
    int64_t l = left.ToInt64(), r = right.ToInt64();
    return l < r ? -1 : l > r;
  }
  if (left.IsObject() || right.IsObject()) return Order(ValueOf(left), ValueOf(right), leftIsLiteral, rightIsLiteral);
  if (left.IsNull() || right.IsNull()) return {};
  if (left.IsArray() || right.IsArray()) Fail(TypeMismatch);
  if (IsText(left) || IsText(right)) {
    if (IsText(left) && IsText(right)) return OrderAsPaths(left.Text(), right.Text(), leftIsLiteral || rightIsLiteral);
    if (left.IsEmpty()) return right.Text().empty() ? 0 : -1;
    if (right.IsEmpty()) return left.Text().empty() ? 0 : 1;
    return IsText(right) ? OrderWithText(left, right, leftIsLiteral, rightIsLiteral)
                         : -OrderWithText(right, left, rightIsLiteral, leftIsLiteral);
  }
  const TNumber l = NumberOf(left), r = NumberOf(right);
  if (l.Type == TVarType::Single || r.Type == TVarType::Single) return Sign(float(l.Real), float(r.Real));
  return Sign(l.Real, r.Real);
}

int OrderTexts(std::string_view left, std::string_view right, bool noCase) {
  const int order = noCase ? OrderAsPaths(Text::LowerAll(left), Text::LowerAll(right), false) : OrderAsPaths(left, right, false);
  return order < 0 ? -1 : order > 0;
}

TSearch::TSearch(const TVariant& text, const TVariant& what) : Whole(TextOf(text, FWhole)), What(TextOf(what, FWhat)), Searched(Whole) {
  const bool isName = What.size() > 2, hasBackslash = Whole.find('\\') != Whole.npos;  // What may also be a sign such as "\n"
  if (What.find('\\') != What.npos) FIsPath = (What.size() != 2 && TPathUtils::IsPathOfHere(Whole)) || (isName && !hasBackslash);
  const size_t slash = What.find('/');
  const bool isInList =
      !FIsPath && hasBackslash && slash != What.npos && TPathUtils::IsPathOfHere(What.substr(slash));  // of folder & "\keep|"
  if (!FIsPath && !isInList) return;
  Searched = FSearched = Text::Replace(Whole, "\\", "/");
  What = FWhat = Text::Replace(What, "\\", "/");
}

std::string TSearch::Insert(const std::string& text) const {
  return FIsPath ? Text::Replace(Text::Replace(text, "\\\\", "\\"), "\\", "/") : text;
}

TVariant CopyOf(const TVariant& value) {
  if (!value.IsArray()) return value;
  auto source = value.ToArray();
  auto copy = std::make_shared<TVariantArray>();
  copy->Bounds = source->Bounds;
  copy->Items.reserve(source->Items.size());
  for (const TVariant& item : source->Items) copy->Items.push_back(CopyOf(item));
  return copy;
}

static thread_local TPlaceInText tPlaceInText;

TPlaceInText& TPlaceInText::Of(uint64_t frame, const TVariant& variable) {
  TPlaceInText& last = tPlaceInText;
  if (const auto shared = variable.SharedText()) {
    if (last.Shared.lock() != shared) last = {.Shared = shared};
    return last;
  }
  const std::string& text = variable.Text();
  const bool isSame = last.Frame == frame && last.Variable == &variable && last.Data == text.data() && last.Size == text.size();
  if (!isSame) last = {.Frame = frame, .Variable = &variable, .Data = text.data(), .Size = text.size()};
  return last;
}

void Store(TVariant& variable, TVariant value) {
  if (&variable == tPlaceInText.Variable) tPlaceInText = {};
  if (value.IsArray() && value.ToArray().use_count() > 2) value = CopyOf(value);  // one reference is the one just taken
  if (!variable.IsObject()) {
    variable = std::move(value);
    return;
  }
  // The old object may run a script while it goes, which must find the variable whole.
  TVariant old = std::move(variable);
  variable = std::move(value);
}

}  // namespace Brantex::VB
