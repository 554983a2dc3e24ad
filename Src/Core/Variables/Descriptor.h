#pragma once
#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Variables/ExpandedText.h"
#include "Platform/Text.h"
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

// What somebody reads of a member before he has written it.
struct TExpressionMemberInfo {
  std::string Name, Help;
  std::optional<std::string> Parameters;  // none: it is written without parentheses
  TVariant Sample;                        // of what it gives, for what may stand behind it
};

// An object of the project as expressions see it. Its text form is its value.
class TObjectDescriptor : public TObject {
 public:
  virtual std::string ToString() = 0;
  virtual std::optional<TExpressionMember> FindMember(std::string_view name) = 0;
  virtual std::vector<TExpressionMemberInfo> ListMembers() = 0;  // looks for no file
  virtual TOrigin GetOrigin() { return TOrigin::Outside; }       // of its text and of what its members give
  virtual bool IsText() { return false; }                        // like any other, once an expression has it
  virtual void AddNames(TFileNames&) {}                          // of files, in these texts
};

// Members of texts, numbers, dates and objects. The result of a function has those of its type too, but such a text can't be searched.
std::optional<TExpressionMember> FindExpressionMember(const TVariant& owner, std::string_view name, bool isResult);
std::vector<TExpressionMemberInfo> ListExpressionMembers(const TVariant& owner, bool isResult);  // all that it finds

// The members of one class of objects: `static constexpr TObjectMember<TMyDescriptor> kMembers[]`.
template <class T>
struct TObjectMember {
  const char *Name, *Parameters, *Help;  // without parameters it is written without parentheses
  TVariant (*Sample)();
  TExpressionMember (*Get)(T&);
};
template <class T>
std::optional<TExpressionMember> FindIn(std::span<const TObjectMember<T>> members, T& object, std::string_view name) {
  const auto member = std::ranges::find_if(members, [&](const auto& one) { return Text::Same(one.Name, name); });
  return member == members.end() ? std::nullopt : std::optional(member->Get(object));
}
template <class T>
std::vector<TExpressionMemberInfo> ListOf(std::span<const TObjectMember<T>> members) {
  std::vector<TExpressionMemberInfo> list;
  for (const auto& [name, parameters, help, sample, get] : members)
    list.push_back({name, help, parameters ? std::optional<std::string>(parameters) : std::nullopt, sample()});
  return list;
}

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
