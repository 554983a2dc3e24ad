#include "Core/Scripting/VBScript/Functions.h"

#include <numbers>

#include "Core/Scripting/RuntimeObjects.h"
#include "Core/Scripting/VBScript/Parser.h"

namespace Brantex::VB {
namespace {

// ---- conversions and types

TVariant ToWhole(const TVariant& value, int64_t least, int64_t most, TVarType type) {
  int64_t number = LongOf(value);
  if (number < least || number > most) Fail(Overflow);
  return TVariant::Typed(type, number);
}

// "&HFFFF" is -1 in the 16 bits of an Integer.
TVariant ToInteger(const TVariant& value) {
  const bool isBits = value.IsText() && Text::Trim(value.Text()).starts_with('&');
  const int number = LongOf(value);
  if (isBits && number >= 0 && number <= 65535) return TVariant::Typed(TVarType::SmallInt, int64_t(int16_t(number)));
  return ToWhole(value, -32768, 32767, TVarType::SmallInt);
}

TVariant ToCurrency(const TVariant& value) { return Real(std::nearbyint(DoubleOf(value) * 10000) / 10000, TVarType::Currency); }

TVariant ToSingle(const TVariant& value) {
  double number = DoubleOf(value);
  if (std::fabs(number) > std::numeric_limits<float>::max()) Fail(Overflow);
  return Real(number, TVarType::Single);
}

// Whole numbers of the host have more widths than the language has.
TVarType TypeOf(const TVariant& value) {
  switch (value.Type()) {
    case TVarType::ShortInt: return TVarType::SmallInt;
    case TVarType::Word: return TVarType::Integer;
    case TVarType::LongWord:
    case TVarType::Int64:
    case TVarType::UInt64: {
      double number = value.ToDouble();
      return number >= INT32_MIN && number <= INT32_MAX ? TVarType::Integer : TVarType::Double;
    }
    default: return value.Type();
  }
}

std::string TypeNameOf(const TVariant& value) {
  switch (TypeOf(value)) {
    case TVarType::Empty: return "Empty";
    case TVarType::Null: return "Null";
    case TVarType::SmallInt: return "Integer";
    case TVarType::Integer: return "Long";
    case TVarType::Single: return "Single";
    case TVarType::Currency: return "Currency";
    case TVarType::Date: return "Date";
    case TVarType::String: return "String";
    case TVarType::Boolean: return "Boolean";
    case TVarType::Byte: return "Byte";
    case TVarType::Error: return "Error";
    case TVarType::Array: return "Variant()";
    case TVarType::Dispatch: {
      auto object = value.ToObject();
      if (!object) return "Nothing";
      auto instance = std::dynamic_pointer_cast<TInstance>(object);
      return instance && instance->Runtime() ? instance->Info->Name : std::string(object->ClassName());
    }
    default: return "Double";
  }
}

TVariant VarTypeOf(const TVariant& value) {
  if (value.IsArray()) return Whole(8192 + 12);
  return Whole(int(TypeOf(value)));
}

bool IsNumeric(const TVariant& value) {
  if (value.IsObject()) {
    try {
      return IsNumeric(ValueOf(value));
    } catch (const Exception&) {  // it has no value
      return false;
    }
  }
  if (value.IsText()) return TryNumber(value.Text()).has_value();
  return value.IsEmpty() || value.IsBoolean() || (value.IsNumber() && value.Type() != TVarType::Error);
}

// ---- numbers

// Keeps the type of whole numbers and dates; others become what `change` makes of them.
TVariant Rounded(const TVariant& value, double (*change)(double)) {
  if (value.IsNull()) return value;
  TVariant number = Calculate(TOperator::Subtract, value, Whole(0));
  if (number.IsInteger()) return number;
  return Real(change(number.ToDouble()), number.Type());
}

TVariant Round(const TVariant& value, int digits) {
  if (value.IsNull()) return value;
  if (digits < 0) Fail(InvalidCall, "Round");
  TVariant number = Calculate(TOperator::Subtract, value, Whole(0));
  if (number.IsInteger() || digits > 15) return number;
  double factor = std::pow(10, digits), scaled = number.ToDouble() * factor;
  return Real(std::isfinite(scaled) ? std::nearbyint(scaled) / factor : number.ToDouble(), number.Type());
}

TVariant Abs(const TVariant& value) {
  if (value.IsNull()) return value;
  return DoubleOf(value) < 0 ? Negative(value) : Calculate(TOperator::Subtract, value, Whole(0));
}

TVariant InBase(const TVariant& value, const char* format) {
  if (value.IsNull()) return value;
  char text[24];
  int number = LongOf(value);
  bool isShort = value.Type() == TVarType::SmallInt || value.Type() == TVarType::Boolean;
  std::snprintf(text, sizeof text, format, isShort ? unsigned(uint16_t(number)) : unsigned(number));
  return TVariant(text);
}

template <double (*F)(double)>
TVariant Mathematics(TFrame&, const TValues& a) {
  double value = F(DoubleOf(a[0]));
  if (std::isnan(value)) Fail(InvalidCall);
  return Real(value);
}

double Logarithm(double value) {
  if (value <= 0) Fail(InvalidCall, "Log");
  return std::log(value);
}

// The generator that people know: the same start gives the same numbers.
TVariant Random(TFrame& frame, const TValues& a) {
  uint32_t& seed = frame.Runtime.RandomSeed;
  double number = a.Has(0) ? DoubleOf(a[0]) : 1;
  if (number < 0) {
    uint32_t bits = std::bit_cast<uint32_t>(float(number));
    seed = (bits + (bits >> 24)) & 0xFFFFFF;
  }
  if (number != 0) seed = (seed * 0x43FD43FDu + 0xC39EC3u) & 0xFFFFFF;
  return TVariant::Typed(TVarType::Single, double(seed) / 0x1000000);
}

TVariant Randomize(TFrame& frame, const TValues& a) {
  double number = a.Has(0) ? DoubleOf(a[0]) : Now().Value * 86400;
  uint64_t bits = std::bit_cast<uint64_t>(number);
  uint32_t folded = uint32_t(bits >> 32) ^ uint32_t(bits);
  frame.Runtime.RandomSeed = (frame.Runtime.RandomSeed & 0xFF) | (((folded & 0xFFFF) ^ (folded >> 16)) << 8);
  return {};
}

// ---- arrays

size_t BoundOf(const TValues& a) {
  if (!a[0].IsArray()) Fail(TypeMismatch);
  auto array = a[0].ToArray();
  int dimension = a.Long(1, 1);
  if (dimension < 1 || size_t(dimension) > array->Bounds.size()) Fail(SubscriptOutOfRange);
  return array->Bounds[size_t(dimension - 1)];
}

TVariant MakeArray(TFrame&, const TValues& a) {
  std::vector<TVariant> items;
  for (size_t i = 0; i < a.Count(); ++i) items.push_back(CopyOf(a[i]));
  return TVariant::Array(std::move(items));
}

TVariant Evaluate(TFrame& frame, const TValues& a) {
  if (!a[0].IsText()) return a[0];
  return Take(*TParser(frame.Runtime).ParseExpression(a.Text(0), frame.Procedure), frame);
}

constexpr TFunction kFunctions[] = {
    {"CBool", 1, 1, [](TFrame&, const TValues& a) { return TVariant(BoolOf(a[0])); }},
    {"CByte", 1, 1,
     [](TFrame&, const TValues& a) {
       return a[0].IsBoolean() ? Whole(a[0].ToBool() ? 255 : 0, TVarType::Byte) : ToWhole(a[0], 0, 255, TVarType::Byte);
     }},
    {"CCur", 1, 1, [](TFrame&, const TValues& a) { return ToCurrency(a[0]); }},
    {"CDate", 1, 1, [](TFrame&, const TValues& a) { return TVariant(DateOf(a[0])); }},
    {"CDbl", 1, 1, [](TFrame&, const TValues& a) { return TVariant(DoubleOf(a[0])); }},
    {"CInt", 1, 1, [](TFrame&, const TValues& a) { return ToInteger(a[0]); }},
    {"CLng", 1, 1, [](TFrame&, const TValues& a) { return TVariant(LongOf(a[0])); }},
    {"CSng", 1, 1, [](TFrame&, const TValues& a) { return ToSingle(a[0]); }},
    {"CStr", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a.Text(0)); }},
    {"TypeName", 1, 1, [](TFrame&, const TValues& a) { return TVariant(TypeNameOf(a[0])); }},
    {"VarType", 1, 1, [](TFrame&, const TValues& a) { return VarTypeOf(a[0]); }},
    {"IsArray", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a[0].IsArray()); }},
    {"IsDate", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a[0].IsDate() || (a[0].IsText() && TryDate(a[0].Text()))); }},
    {"IsEmpty", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a[0].IsEmpty()); }},
    {"IsNull", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a[0].IsNull()); }},
    {"IsNumeric", 1, 1, [](TFrame&, const TValues& a) { return TVariant(IsNumeric(a[0])); }},
    {"IsObject", 1, 1, [](TFrame&, const TValues& a) { return TVariant(a[0].IsObject()); }},

    {"Abs", 1, 1, [](TFrame&, const TValues& a) { return Abs(a[0]); }},
    {"Atn", 1, 1, Mathematics<std::atan>},
    {"Cos", 1, 1, Mathematics<std::cos>},
    {"Exp", 1, 1, Mathematics<std::exp>},
    {"Fix", 1, 1, [](TFrame&, const TValues& a) { return Rounded(a[0], std::trunc); }},
    {"Hex", 1, 1, [](TFrame&, const TValues& a) { return InBase(a[0], "%X"); }},
    {"Int", 1, 1, [](TFrame&, const TValues& a) { return Rounded(a[0], std::floor); }},
    {"Log", 1, 1, Mathematics<Logarithm>},
    {"Oct", 1, 1, [](TFrame&, const TValues& a) { return InBase(a[0], "%o"); }},
    {"Randomize", 0, 1, Randomize},
    {"RGB", 3, 3,
     [](TFrame&, const TValues& a) {
       auto part = [&](size_t i) { return std::clamp(LongOf(a[i]), 0, 255); };
       return TVariant(part(0) | part(1) << 8 | part(2) << 16);
     }},
    {"Rnd", 0, 1, Random},
    {"Round", 1, 2, [](TFrame&, const TValues& a) { return Round(a[0], a.Long(1, 0)); }},
    {"Sgn", 1, 1,
     [](TFrame&, const TValues& a) {
       double n = DoubleOf(a[0]);
       return Whole(n > 0 ? 1 : n < 0 ? -1 : 0);
     }},
    {"Sin", 1, 1, Mathematics<std::sin>},
    {"Sqr", 1, 1, Mathematics<std::sqrt>},
    {"Tan", 1, 1, Mathematics<std::tan>},

    {"Array", 0, -1, MakeArray},
    {"LBound", 1, 2, [](TFrame&, const TValues& a) { return BoundOf(a), Whole(0, TVarType::Integer); }},
    {"UBound", 1, 2, [](TFrame&, const TValues& a) { return Whole(int64_t(BoundOf(a)) - 1, TVarType::Integer); }},

    {"CreateObject", 1, 2, [](TFrame& frame, const TValues& a) { return TVariant(CreateScriptObject(a.Text(0), frame.Runtime.Stop())); }},
    {"Eval", 1, 1, Evaluate, true},
    {"Execute", 1, 1, [](TFrame& frame, const TValues& a) { return frame.Runtime.Execute(a.Text(0), frame, false), TVariant(); }, true},
    {"ExecuteGlobal", 1, 1, [](TFrame& frame, const TValues& a) { return frame.Runtime.Execute(a.Text(0), frame, true), TVariant(); },
     true},
    {"GetObject", 1, 2, [](TFrame& frame, const TValues& a) { return TVariant(CreateScriptObject(a.Text(0), frame.Runtime.Stop())); }},
    {"GetRef", 1, 1, [](TFrame& frame, const TValues& a) { return frame.Runtime.GetReference(a.Text(0)); }},
    {"GetLocale", 0, 0, [](TFrame&, const TValues&) { return TVariant(1033); }},
    {"SetLocale", 0, 1, [](TFrame&, const TValues&) { return TVariant(1033); }},
    {"ScriptEngine", 0, 0, [](TFrame&, const TValues&) { return TVariant("VBScript"); }},
    {"ScriptEngineMajorVersion", 0, 0, [](TFrame&, const TValues&) { return TVariant(5); }},
    {"ScriptEngineMinorVersion", 0, 0, [](TFrame&, const TValues&) { return TVariant(8); }},
    {"ScriptEngineBuildVersion", 0, 0, [](TFrame&, const TValues&) { return TVariant(0); }},
};

TNameMap<TVariant> Constants() {
  TNameMap<TVariant> out;
  const std::pair<const char*, const char*> texts[] = {{"vbCr", "\r"},  {"vbCrLf", "\r\n"},     {"vbFormFeed", "\f"},
                                                       {"vbLf", "\n"},  {"vbNewLine", "\r\n"},  {"vbNullString", ""},
                                                       {"vbTab", "\t"}, {"vbVerticalTab", "\v"}};
  for (auto& [name, text] : texts) out.emplace(name, text);
  out.emplace("vbNullChar", std::string(1, '\0'));
  // clang-format off
  const std::pair<const char*, int> numbers[] = {
      {"vbBlack", 0}, {"vbRed", 0xFF}, {"vbGreen", 0xFF00}, {"vbYellow", 0xFFFF}, {"vbBlue", 0xFF0000}, {"vbMagenta", 0xFF00FF},
      {"vbCyan", 0xFFFF00}, {"vbWhite", 0xFFFFFF},
      {"vbBinaryCompare", 0}, {"vbTextCompare", 1}, {"vbDatabaseCompare", 2},
      {"vbSunday", 1}, {"vbMonday", 2}, {"vbTuesday", 3}, {"vbWednesday", 4}, {"vbThursday", 5}, {"vbFriday", 6}, {"vbSaturday", 7},
      {"vbUseSystem", 0}, {"vbUseSystemDayOfWeek", 0}, {"vbFirstJan1", 1}, {"vbFirstFourDays", 2}, {"vbFirstFullWeek", 3},
      {"vbGeneralDate", 0}, {"vbLongDate", 1}, {"vbShortDate", 2}, {"vbLongTime", 3}, {"vbShortTime", 4},
      {"vbObjectError", -2147221504},
      {"vbOKOnly", 0}, {"vbOKCancel", 1}, {"vbAbortRetryIgnore", 2}, {"vbYesNoCancel", 3}, {"vbYesNo", 4}, {"vbRetryCancel", 5},
      {"vbCritical", 16}, {"vbQuestion", 32}, {"vbExclamation", 48}, {"vbInformation", 64},
      {"vbDefaultButton1", 0}, {"vbDefaultButton2", 256}, {"vbDefaultButton3", 512}, {"vbDefaultButton4", 768},
      {"vbApplicationModal", 0}, {"vbSystemModal", 4096}, {"vbMsgBoxSetForeground", 65536}, {"vbMsgBoxRight", 524288}, {"vbMsgBoxHelpButton", 16384},
      {"vbMsgBoxRtlReading", 1048576},
      {"vbOK", 1}, {"vbCancel", 2}, {"vbAbort", 3}, {"vbRetry", 4}, {"vbIgnore", 5}, {"vbYes", 6}, {"vbNo", 7},
      {"vbUseDefault", -2}, {"vbTrue", -1}, {"vbFalse", 0},
      {"vbEmpty", 0}, {"vbNull", 1}, {"vbInteger", 2}, {"vbLong", 3}, {"vbSingle", 4}, {"vbDouble", 5}, {"vbCurrency", 6}, {"vbDate", 7},
      {"vbString", 8}, {"vbObject", 9}, {"vbError", 10}, {"vbBoolean", 11}, {"vbVariant", 12}, {"vbDataObject", 13}, {"vbDecimal", 14},
      {"vbByte", 17}, {"vbArray", 8192}};
  // clang-format on
  for (auto& [name, number] : numbers) out.emplace(name, number);
  return out;
}

}  // namespace

const TFunction* FindFunction(std::string_view name) {
  static const auto functions = [] {
    TNameMap<const TFunction*> out;
    for (std::span<const TFunction> group : {std::span<const TFunction>(kFunctions), TextFunctions(), DateFunctions()}) {
      for (const TFunction& function : group) out.emplace(function.Name, &function);
    }
    return out;
  }();
  auto it = functions.find(name);
  return it == functions.end() ? nullptr : it->second;
}

const TVariant* FindConstant(std::string_view name) {
  static const TNameMap<TVariant> constants = Constants();
  auto it = constants.find(name);
  return it == constants.end() ? nullptr : &it->second;
}

}  // namespace Brantex::VB
