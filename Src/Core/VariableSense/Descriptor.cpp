#include "Core/VariableSense/Descriptor.h"

#include "Platform/Text.h"

namespace Brantex {
namespace {

using TArguments = std::vector<std::string>;
using TMembers = std::map<std::string_view, TExpressionMember::TFunction, Text::LessNoCase>;

TVariant SubString(const TVariant& text, const TArguments& arguments) {
  if (arguments.size() < 2) return text;
  return Text::SubString(text.ToText(), TryStrToInt(arguments[0]).value_or(1), TryStrToInt(arguments[1]).value_or(0));
}

TVariant Contains(const TVariant& text, const TArguments& arguments) {
  return arguments.size() == 1 && !arguments[0].empty() && text.ToText().find(arguments[0]) != std::string::npos;
}

TVariant Dummy(const TVariant& text, const TArguments& arguments) {
  std::string own = text.ToText();
  return arguments.empty() || own.empty() ? own : own + arguments[0];
}

const TMembers kTextFunctions = {
    {"ToUpper", [](const TVariant& text, const TArguments&) { return TVariant(Text::Upper(text.ToText())); }},
    {"ToLower", [](const TVariant& text, const TArguments&) { return TVariant(Text::Lower(text.ToText())); }},
    {"Trim", [](const TVariant& text, const TArguments&) { return TVariant(Text::Trim(text.ToText())); }},
    {"TrimLeft", [](const TVariant& text, const TArguments&) { return TVariant(Text::TrimLeft(text.ToText())); }},
    {"TrimRight", [](const TVariant& text, const TArguments&) { return TVariant(Text::TrimRight(text.ToText())); }},
    {"SubString", SubString},
    {"Dummy", Dummy},
};

const TMembers kNumberFunctions = {
    {"Round", [](const TVariant& number, const TArguments&) { return TVariant(number.ToInt64()); }},
    {"Floor", [](const TVariant& number, const TArguments&) { return TVariant(TVariant(std::floor(number.ToDouble())).ToInt64()); }},
    {"Ceil", [](const TVariant& number, const TArguments&) { return TVariant(TVariant(std::ceil(number.ToDouble())).ToInt64()); }},
};

constexpr double kUnixEpochDay = 25569;  // 1970-01-01
constexpr double kSecondsPerDay = 86400;

std::optional<TExpressionMember> DateMember(TDateTime date, std::string_view name) {
  if (Text::Same(name, "Format")) {
    return TExpressionMember{{}, [](const TVariant& value, const TArguments& arguments) {
      return TVariant(arguments.empty() ? DateTimeToStr(value.ToDateTime()) : FormatDateTime(arguments[0], value.ToDateTime()));
    }};
  }
  if (Text::Same(name, "ToUTC")) return TExpressionMember{TDateTime{ToUnixTime(date) / kSecondsPerDay + kUnixEpochDay}};
  if (Text::Same(name, "ToLocal")) return TExpressionMember{FromUnixTime((date.Value - kUnixEpochDay) * kSecondsPerDay)};
  TDateParts parts = DecodeDateTime(date);
  const std::pair<std::string_view, int> values[] = {{"Day", parts.Day},   {"Month", parts.Month},   {"Year", parts.Year},
                                                     {"Hour", parts.Hour}, {"Minute", parts.Minute}, {"Second", parts.Second}};
  for (auto& [part, value] : values) {
    if (Text::Same(name, part)) return TExpressionMember{double(value)};
  }
  return {};
}

std::optional<TExpressionMember> Find(const TMembers& functions, std::string_view name) {
  auto it = functions.find(name);
  if (it == functions.end()) return {};
  return TExpressionMember{{}, it->second};
}

}  // namespace

std::optional<TExpressionMember> FindExpressionMember(const TVariant& owner, std::string_view name, bool isResult) {
  if (auto object = owner.ToObject<TObjectDescriptor>()) return object->FindMember(name);
  if (owner.IsDate()) return DateMember(owner.ToDateTime(), name);
  if (owner.IsFloat()) return Find(kNumberFunctions, name);
  if (!owner.IsText()) return {};
  if (Text::Same(name, "Length")) {
    int64_t length = int64_t(Text::Length(owner.ToText()));
    return TExpressionMember{isResult ? TVariant(double(length)) : TVariant(length)};
  }
  if (Text::Same(name, "Contains") && !isResult) return TExpressionMember{{}, Contains};
  return Find(kTextFunctions, name);
}

std::string ExpressionText(const TVariant& value) {
  auto object = value.ToObject<TObjectDescriptor>();
  return object ? object->ToString() : value.ToText();
}

}  // namespace Brantex
