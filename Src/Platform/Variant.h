#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "Platform/DateTime.h"
#include "Platform/Exception.h"
#include "Platform/Object.h"

namespace Brantex {

// The codes that scripts and argument checks compare.
enum class TVarType : uint16_t {
  Empty = 0,
  Null = 1,
  SmallInt = 2,
  Integer = 3,
  Single = 4,
  Double = 5,
  Currency = 6,
  Date = 7,
  String = 8,
  Dispatch = 9,
  Error = 10,
  Boolean = 11,
  Variant = 12,
  Unknown = 13,
  ShortInt = 16,
  Byte = 17,
  Word = 18,
  LongWord = 19,
  Int64 = 20,
  UInt64 = 21,
  Array = 0x2000,
};

class TVariant;

// An array value: bounds from 0, the last dimension runs fastest. Shared by copies of a variant until a script engine copies it.
struct TVariantArray {
  std::vector<size_t> Bounds;  // the number of elements of each dimension
  std::vector<TVariant> Items;
};

// A long text that variants share, since none of them changes it.
struct TSharedText {
  explicit TSharedText(std::string text) : Text(std::move(text)) {}
  const std::string Text;
  mutable std::atomic<uint64_t> Hash = 0;  // once somebody has asked for it
};

// A value of any kind. Every conversion of the system stands in Variant.cpp; one that is impossible raises EConvertError.
class TVariant {
 public:
  TVariant() = default;
  // A copy for which there is no memory breaks a new std::variant in GCC 12; an assignment leaves it whole.
  TVariant(const TVariant& v) : FType(v.FType) { FData = v.FData; }
  TVariant(TVariant&& v) = default;
  TVariant& operator=(const TVariant& v) = default;
  TVariant& operator=(TVariant&& v) = default;
  TVariant(bool v) : FType(TVarType::Boolean), FData(int64_t(v)) {}
  TVariant(int v) : FType(TVarType::Integer), FData(int64_t(v)) {}
  TVariant(unsigned v) : FType(TVarType::LongWord), FData(int64_t(v)) {}
  TVariant(int64_t v) : FType(TVarType::Int64), FData(v) {}
  TVariant(uint64_t v) : FType(TVarType::UInt64), FData(int64_t(v)) {}
  TVariant(double v) : FType(TVarType::Double), FData(v) {}
  TVariant(TDateTime v) : FType(TVarType::Date), FData(v.Value) {}
  TVariant(std::string v) : FType(TVarType::String), FData(std::move(v)) {}
  TVariant(std::string_view v) : TVariant(std::string(v)) {}
  TVariant(const char* v) : TVariant(std::string(v)) {}
  TVariant(std::nullptr_t) : FType(TVarType::Dispatch), FData(std::shared_ptr<TObject>()) {}
  TVariant(std::shared_ptr<TVariantArray> v) : FType(TVarType::Array), FData(std::move(v)) {}
  template <class T>
  requires std::is_base_of_v<TObject, T> TVariant(const std::shared_ptr<T>& v)
      : FType(TVarType::Dispatch), FData(std::shared_ptr<TObject>(v)) {}

  static TVariant Null();
  static TVariant Missing();  // in the place of an argument that was left out, and of an item that isn't there
  // An integer or floating-point value under another type code (SmallInt, Byte, Single, ...).
  static TVariant Typed(TVarType type, int64_t value);
  static TVariant Typed(TVarType type, double value);
  static TVariant Array(std::vector<TVariant> items);

  TVarType Type() const { return FType; }
  bool IsEmpty() const { return FType == TVarType::Empty; }
  bool IsNull() const { return FType == TVarType::Null; }
  bool IsEmptyOrNull() const { return IsEmpty() || IsNull(); }
  bool IsText() const { return FType == TVarType::String; }
  bool IsBoolean() const { return FType == TVarType::Boolean; }
  bool IsDate() const { return FType == TVarType::Date; }
  bool IsInteger() const;  // any integer width, Boolean excluded
  bool IsFloat() const { return FType == TVarType::Single || FType == TVarType::Double || FType == TVarType::Currency; }
  bool IsNumber() const { return IsInteger() || IsFloat(); }
  bool IsObject() const { return FType == TVarType::Dispatch; }
  bool IsArray() const { return FType == TVarType::Array; }

  // True for everything but arrays and objects without a text value.
  bool CanConvertToString() const;

  // The text of a variant that IsText, in place.
  const std::string& Text() const {
    const auto own = std::get_if<std::string>(&FData);
    return own ? *own : std::get<std::shared_ptr<const TSharedText>>(FData)->Text;
  }
  std::string& OwnText();  // to be changed
  uint64_t HashOfText() const;
  // From now on a copy of this variant has its text without copying it, if it's a long one.
  void ShareText();
  std::shared_ptr<const TSharedText> SharedText() const;  // null when it isn't shared

  std::string ToText() const;  // empty and null give an empty text; Booleans "True" and "False"
  int64_t ToInt64() const;     // halves round to even
  int ToInt() const;           // raises when out of range
  double ToDouble() const;
  bool ToBool() const;
  TDateTime ToDateTime() const;
  std::shared_ptr<TObject> ToObject() const;  // null when it holds none
  std::shared_ptr<TVariantArray> ToArray() const;
  template <class T>
  std::shared_ptr<T> ToObject() const {
    return std::dynamic_pointer_cast<T>(ToObject());
  }

  // Same kind and same value; objects by identity.
  bool operator==(const TVariant& other) const;

 private:
  TVarType FType = TVarType::Empty;
  std::variant<std::monostate, int64_t, double, std::string, std::shared_ptr<TObject>, std::shared_ptr<TVariantArray>,
               std::shared_ptr<const TSharedText>>
      FData;
};

// Numbers as text: "." as decimal point, up to 15 significant digits, no trailing zeros.
std::string FloatToStr(double value);
// Blanks around the number are accepted, anything else is not. `hex`: also "$1F" and "0x1F".
std::optional<int64_t> TryStrToInt(std::string_view text, bool hex = true);
std::optional<double> TryStrToFloat(std::string_view text);
// "True", "False" in any case, or a number (not 0 is true).
std::optional<bool> TryStrToBool(std::string_view text);

// What a script may do with an object. Names compare without case; an unknown name has the id -1, the default member the id 0.
// Failures are exceptions; EDispatchError carries a result code.
enum class TInvokeKind { Method, Get, Put };
// What a language that reads a member before it calls it must know: a value, something to call, values behind an index, or a method that
// leads to another object without any arguments, so that a script may leave out the parentheses.
enum class TMemberKind { Value, Method, Indexed, Link };

struct EDispatchError : Exception {
  enum TCode { MemberNotFound, BadParamCount, TypeMismatch, UnknownName, NoNamedArguments, Failed, BadIndex };
  EDispatchError(TCode code, const std::string& message = {});
  TCode Code;
};

class IDispatch {
 public:
  virtual ~IDispatch() = default;
  virtual int GetIDOfName(std::string_view name) = 0;
  // Arguments in script order. For Put the value is the last one.
  virtual TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) = 0;
  virtual TMemberKind MemberKind(int id) { return TMemberKind::Value; }
  // The elements that a "for each" of a script visits; false when the object is no collection.
  virtual bool Enumerate(std::vector<TVariant>& items) { return false; }
  // The member names, for "for in" of a script and for help; may be incomplete.
  virtual std::vector<std::string> MemberNames() { return {}; }
};

// Calls through names, as engine code talks to a late-bound object. An unknown name raises EDispatchError.
TVariant DispatchGet(const TVariant& object, std::string_view name, std::vector<TVariant> arguments = {});
TVariant DispatchCall(const TVariant& object, std::string_view name, std::vector<TVariant> arguments = {});

}  // namespace Brantex
