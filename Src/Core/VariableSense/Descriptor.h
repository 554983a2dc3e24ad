#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Variables/ExpandedText.h"
#include "Platform/Variant.h"

// The members of what an expression names. Their names compare without case.
namespace Brantex {

// A member is a value, or a function that gets the value it belongs to and the texts of its arguments.
struct TExpressionMember {
  using TFunction = TVariant (*)(const TVariant& owner, const std::vector<std::string>& arguments);
  TVariant Value;
  TFunction Function = nullptr;
  TOrigin Origin = TOrigin::Text;  // of the value, or of what the function adds to that of its owner
};

// An object of the project as expressions see it. Its text form is its value.
class TObjectDescriptor : public TObject {
 public:
  virtual std::string ToString() = 0;
  virtual std::optional<TExpressionMember> FindMember(std::string_view name) = 0;
  virtual TOrigin GetOrigin() { return TOrigin::Outside; }  // of its text and of what its members give
  virtual bool IsText() { return false; }                   // like any other, once an expression has it
  virtual void AddNames(TFileNames&) {}                     // of files, in these texts
};

// Members of texts, numbers, dates and objects. The result of a function has those of its type too, but such a text can't be searched.
std::optional<TExpressionMember> FindExpressionMember(const TVariant& owner, std::string_view name, bool isResult);

// What these values can be asked in an expression. A new one is a line in the table of Descriptor.cpp.
struct TExpressionFunction {
  enum TOwner { OfText, OfNumber, OfDate } Owner;
  const char *Name, *Parameters;  // null: it is written without parentheses
  const char* Help;
  TExpressionMember::TFunction Function;
};
std::span<const TExpressionFunction> GetExpressionFunctions();

std::string ExpressionText(const TVariant& value);  // raises what the object raises
TOrigin ExpressionOrigin(const TVariant& value);    // of that text, when the value alone decides

}  // namespace Brantex
