#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "Core/Classes/ScriptError.h"
#include "Platform/Variant.h"

// The rules by which VBScript converts, computes and compares values.
namespace Brantex::VB {

using namespace ScriptErrors;

[[noreturn]] void Fail(int number, std::string_view about = {});
// Calls a member of the host's; an error of its arguments names it.
TVariant InvokeMember(IDispatch& object, std::string_view name, int id, TInvokeKind kind, std::vector<TVariant>& arguments);

// What a call passes for an argument that is left out: Foo(a, , b).
TVariant Missing();
bool IsMissing(const TVariant& value);

// The value of an object's default member; anything else as it is.
TVariant ValueOf(const TVariant& value);

// Conversions raise TypeMismatch, Overflow or InvalidUseOfNull. Halves round to even.
const std::string& TextOf(const TVariant& value, std::string& room);
std::string TextOf(const TVariant& value);
double DoubleOf(const TVariant& value);
int LongOf(const TVariant& value);
bool BoolOf(const TVariant& value);
TDateTime DateOf(const TVariant& value);
bool IsTrue(const TVariant& condition);  // Null is not

std::optional<double> TryNumber(std::string_view text);
std::optional<TDateTime> TryDate(std::string_view text);  // also with the names of months

// An Integer when the number fits, else a Long, else a Double.
TVariant Whole(int64_t value, TVarType least = TVarType::SmallInt);
TVariant Real(double value, TVarType type = TVarType::Double);  // raises Overflow for an infinite value

enum class TOperator {
  Add,
  Subtract,
  Multiply,
  Divide,
  IntDivide,
  Modulo,
  Power,
  Concat,
  And,
  Or,
  Xor,
  Eqv,
  Imp,
  Equal,
  NotEqual,
  Less,
  Greater,
  LessEqual,
  GreaterEqual,
  Is
};

// All operators but the comparisons. Null spreads, except through Concat and where a logical result is certain.
TVariant Calculate(TOperator op, const TVariant& left, const TVariant& right);
TVariant Negative(const TVariant& value);
TVariant Not(const TVariant& value);

// Negative, 0 or positive; none when a side is Null. A number and a text compare as numbers when the number stands in the
// script as a literal, as texts when only the text does; else every number is less than every text.
std::optional<int> Order(const TVariant& left, const TVariant& right, bool leftIsLiteral = false, bool rightIsLiteral = false);
int OrderTexts(std::string_view left, std::string_view right, bool noCase);

// A text and what is looked for in it. VBScript comes from Windows: in a path of this machine "\" and "/" are one sign, and "\keep\" finds /keep/ anywhere.
class TSearch {
  std::string FWhole, FWhat, FSearched;  // they come first, since what follows may be made of them
  bool FIsPath = false;

 public:
  TSearch(const TVariant& text, const TVariant& what);
  std::string_view Whole, What, Searched;  // Searched is the text in which What is found: the whole one, perhaps with "/" for "\"
  std::string Insert(const std::string& text) const;  // as it takes the place of What: with "/" in a path
};

// Where a script was in the text of a variable. Loops go through long texts letter by letter: who counts from the start each time takes ever longer.
struct TPlaceInText {
  std::weak_ptr<const TSharedText> Shared;  // or what follows, for the text that a variable has alone
  uint64_t Frame = 0;                       // of the call that reads it: while it lasts, the variable is there
  const TVariant* Variable = nullptr;
  const char* Data = nullptr;
  size_t Size = 0, Byte = 0;
  uint64_t Unit = 0;
  std::optional<int> Length;
  static TPlaceInText& Of(uint64_t frame, const TVariant& variable);  // the last one, or the start of the text
};

// Variables own their arrays: what is stored is a copy unless nobody else has it.
void Store(TVariant& variable, TVariant value);
TVariant CopyOf(const TVariant& value);

}  // namespace Brantex::VB
