#include "Core/Variables/Descriptor.h"

#include "Platform/Text.h"

namespace Brantex {
namespace {

using TArguments = std::vector<std::string>;

TVariant SubString(const TVariant& text, const TArguments& arguments) {
  if (arguments.size() < 2) return text;
  return Text::SubString(text.Text(), TryStrToInt(arguments[0]).value_or(1), TryStrToInt(arguments[1]).value_or(0));
}

TVariant Contains(const TVariant& text, const TArguments& arguments) {
  return arguments.size() == 1 && !arguments[0].empty() && text.Text().find(arguments[0]) != std::string::npos;
}

TVariant Dummy(const TVariant& text, const TArguments& arguments) {
  std::string own = text.ToText();
  return arguments.empty() || own.empty() ? own : own + arguments[0];
}

constexpr double kUnixEpochDay = 25569;  // 1970-01-01
constexpr double kSecondsPerDay = 86400;

template <int TDateParts::*Part>
TVariant PartOf(const TVariant& date, const TArguments&) {
  return double(DecodeDateTime(date.ToDateTime()).*Part);
}

using enum TExpressionFunction::TOwner;

// clang-format off
constexpr TExpressionFunction kFunctions[] = {
    {OfText, "ToUpper", "", "In capital letters",
     [](const TVariant& text, const TArguments&) { return TVariant(Text::Upper(text.ToText())); }},
    {OfText, "ToLower", "", "In small letters",
     [](const TVariant& text, const TArguments&) { return TVariant(Text::Lower(text.ToText())); }},
    {OfText, "Trim", "", "Without the blanks at both ends",
     [](const TVariant& text, const TArguments&) { return TVariant(Text::Trim(text.ToText())); }},
    {OfText, "TrimLeft", "", "Without the blanks at its start",
     [](const TVariant& text, const TArguments&) { return TVariant(Text::TrimLeft(text.ToText())); }},
    {OfText, "TrimRight", "", "Without the blanks at its end",
     [](const TVariant& text, const TArguments&) { return TVariant(Text::TrimRight(text.ToText())); }},
    {OfText, "SubString", "start, length", "A part of it; the first character is 1", SubString},
    {OfText, "Contains", "text", "Whether the text stands in it: True or False", Contains},
    {OfText, "Length", nullptr, "The number of its characters",
     [](const TVariant& text, const TArguments&) { return TVariant(int64_t(Text::Length(text.Text()))); }},
    {OfText, "Dummy", "text", "With another text behind it, unless it is empty", Dummy},
    {OfNumber, "Round", "", "The nearest whole number",
     [](const TVariant& number, const TArguments&) { return TVariant(number.ToInt64()); }},
    {OfNumber, "Floor", "", "The whole number below it",
     [](const TVariant& number, const TArguments&) { return TVariant(TVariant(std::floor(number.ToDouble())).ToInt64()); }},
    {OfNumber, "Ceil", "", "The whole number above it",
     [](const TVariant& number, const TArguments&) { return TVariant(TVariant(std::ceil(number.ToDouble())).ToInt64()); }},
    {OfDate, "Format", "form", "As the form says: yyyy, mm, dd, hh, nn (minutes), ss, zzz, am/pm, mmm and dddd (names)",
     [](const TVariant& date, const TArguments& arguments) {
       return TVariant(arguments.empty() ? DateTimeToStr(date.ToDateTime()) : FormatDateTime(arguments[0], date.ToDateTime()));
     }},
    {OfDate, "ToUTC", nullptr, "The same moment in universal time",
     [](const TVariant& date, const TArguments&) { return TVariant(TDateTime{ToUnixTime(date.ToDateTime()) / kSecondsPerDay + kUnixEpochDay}); }},
    {OfDate, "ToLocal", nullptr, "The same moment in this machine's time, from universal time",
     [](const TVariant& date, const TArguments&) { return TVariant(FromUnixTime((date.ToDouble() - kUnixEpochDay) * kSecondsPerDay)); }},
    {OfDate, "Year", nullptr, "Its year", PartOf<&TDateParts::Year>},
    {OfDate, "Month", nullptr, "Its month, from 1", PartOf<&TDateParts::Month>},
    {OfDate, "Day", nullptr, "Its day of the month", PartOf<&TDateParts::Day>},
    {OfDate, "Hour", nullptr, "Its hour, up to 23", PartOf<&TDateParts::Hour>},
    {OfDate, "Minute", nullptr, "Its minute", PartOf<&TDateParts::Minute>},
    {OfDate, "Second", nullptr, "Its second", PartOf<&TDateParts::Second>},
};
// clang-format on

}  // namespace

std::span<const TExpressionFunction> GetExpressionFunctions() { return kFunctions; }

std::optional<TExpressionMember> FindExpressionMember(const TVariant& owner, std::string_view name, bool isResult) {
  if (auto object = owner.ToObject<TObjectDescriptor>()) {
    auto member = object->FindMember(name);
    if (member) member->Origin = std::max(member->Origin, object->GetOrigin());
    return member;
  }
  if (!owner.IsDate() && !owner.IsFloat() && !owner.IsText()) return {};
  const auto kind = owner.IsDate() ? OfDate : owner.IsFloat() ? OfNumber : OfText;
  for (const TExpressionFunction& function : kFunctions) {
    if (function.Owner != kind || !Text::Same(name, function.Name)) continue;
    if (isResult && function.Function == Contains) return {};
    if (function.Parameters) return TExpressionMember{{}, function.Function};
    const TVariant value = function.Function(owner, {});
    return TExpressionMember{isResult && kind == OfText ? TVariant(value.ToDouble()) : value};
  }
  return {};
}

std::vector<TExpressionMemberInfo> ListExpressionMembers(const TVariant& owner, bool isResult) {
  if (const auto object = owner.ToObject<TObjectDescriptor>()) return object->ListMembers();
  std::vector<TExpressionMemberInfo> list;
  for (const TExpressionFunction& function : kFunctions) {
    const auto member = FindExpressionMember(owner, function.Name, isResult);
    if (!member) continue;
    const TVariant sample = member->Function ? member->Function(owner, {}) : member->Value;
    list.push_back(
        {function.Name, function.Help, function.Parameters ? std::optional<std::string>(function.Parameters) : std::nullopt, sample});
  }
  return list;
}

std::string ExpressionText(const TVariant& value) {
  auto object = value.ToObject<TObjectDescriptor>();
  return object ? object->ToString() : value.ToText();
}

TOrigin ExpressionOrigin(const TVariant& value) {
  auto object = value.ToObject<TObjectDescriptor>();
  return object ? object->GetOrigin() : TOrigin::Text;
}

}  // namespace Brantex
