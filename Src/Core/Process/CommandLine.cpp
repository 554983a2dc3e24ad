#include "Core/Process/CommandLine.h"

#include "Core/Process/CommandText.h"
#include "Core/Utils/TextParts.h"
#include "Platform/Process.h"

namespace Brantex {

namespace {

constexpr const char* kMasked = "****";

std::string Quote(const std::string& text, TQuoted mode) {
  bool onlyIfSpaces = mode == qtAutoSingle || mode == qtAutoDouble;
  if (mode == qtNone) return text;
  return mode == qtSingle || mode == qtAutoSingle ? QuoteString(text, onlyIfSpaces) : DoubleQuoteString(text, onlyIfSpaces);
}

}  // namespace

std::string TArgument::Render(const std::string& name, const std::string& value) const {
  if (value.empty()) return QuoteName ? Quote(name, Quoted) : name;
  return (name.empty() ? "" : name + NameSep) + Quote(value, Quoted);
}

std::string TArgument::GetAsLogString() const {
  if (!FPassword) return GetAsString();
  return Value.empty() ? Render(kMasked, "") : Render(Name, kMasked);
}

void TArgument::SetText(TExpandedText text) {
  Name = FShownText = Text::Trim(WithoutLastBreaks(text).Text);
  FText = std::make_shared<TExpandedText>(std::move(text));
}

void TArgument::AddTo(TArgumentSplitter& splitter) const {
  auto add = [&](const std::string& text, bool quoted) {
    if (quoted) splitter.AddLiteral(StripQuotes(WithoutLastBreaks(text)));
    else splitter.AddText(text);
  };
  bool bare = Value.empty();
  if (bare && GetText()) {
    const std::vector<std::string> arguments = SplitArguments(*GetText());
    for (size_t i = 0; i < arguments.size(); ++i) {
      if (i > 0) splitter.AddText(" ");
      splitter.AddLiteral(arguments[i]);
    }
    return;
  }
  add(Name, bare && QuoteName && Quoted != qtNone);
  if (bare) return;
  if (!Name.empty()) splitter.AddText(NameSep);
  add(Value, Quoted != qtNone);
}

std::string TCommandLine::Join(std::string (TArgument::*form)() const) const {
  std::string out;
  for (size_t i = 0; i < FArguments.size(); ++i) {
    if (i) out += FArguments[i - 1]->Sep;
    out += (*FArguments[i].*form)();
  }
  return out;
}

std::vector<std::string> TCommandLine::GetArguments() const {
  TArgumentSplitter splitter;
  for (size_t i = 0; i < FArguments.size(); ++i) {
    if (i) splitter.AddText(FArguments[i - 1]->Sep);
    FArguments[i]->AddTo(splitter);
  }
  return splitter.Finish();
}

TCommandLine::TArgumentRef TCommandLine::Make(std::string_view name, std::string_view value, TQuoted quoted, bool password) const {
  auto argument = New<TArgument>(name, value, password);
  argument->Quoted = quoted;
  argument->NameSep = DefaultValueSeparator;
  argument->Sep = DefaultArgumentSeparator;
  return argument;
}

TCommandLine::TArgumentRef TCommandLine::AddArgument(std::string_view name, std::string_view value, TQuoted quoted) {
  return FArguments.emplace_back(Make(name, value, quoted, false));
}

TCommandLine::TArgumentRef TCommandLine::AddText(TExpandedText text) {
  TArgumentRef argument = AddArgument({}, {}, qtNone);
  argument->SetText(std::move(text));
  return argument;
}

TCommandLine::TArgumentRef TCommandLine::AddArgumentFromScript(std::string_view name, std::string_view value, TQuoted quoted) {
  const TArgumentRef argument = AddArgument(name, value, quoted);
  argument->QuoteName = (quoted == qtSingle || quoted == qtDouble) && !name.starts_with('-');
  return argument;
}

TCommandLine::TArgumentRef TCommandLine::AddPasswordArgument(std::string_view name, std::string_view value, TQuoted quoted) {
  if (OnPassword) OnPassword(std::string(value));
  return FArguments.emplace_back(Make(name, value, quoted, true));
}

void TCommandLine::RemoveArgument(const TArgumentRef& argument) { std::erase(FArguments, argument); }

void TCommandLine::RemoveArgumentByName(std::string_view name) { RemoveArgument(GetArgumentByName(name)); }

TCommandLine::TArgumentRef TCommandLine::GetArgument(int index) const {
  return index >= 0 && index < GetCount() ? FArguments[size_t(index)] : nullptr;
}

TCommandLine::TArgumentRef TCommandLine::GetArgumentByName(std::string_view name) const {
  for (const TArgumentRef& argument : FArguments) {
    if (argument->Name == name) return argument;
  }
  return nullptr;
}

bool TCommandLine::Insert(const TArgumentRef& argument, const TArgumentRef& reference, int offset) {
  auto at = std::find(FArguments.begin(), FArguments.end(), reference);
  if (at == FArguments.end()) return false;
  FArguments.insert(at + offset, argument);
  return true;
}

TCommandLine::TArgumentRef TCommandLine::AddArgumentBefore(const TArgumentRef& reference, std::string_view name, std::string_view value,
                                                           TQuoted quoted) {
  TArgumentRef argument = Make(name, value, quoted, false);
  return InsertArgumentBefore(argument, reference) ? argument : nullptr;
}

TCommandLine::TArgumentRef TCommandLine::AddArgumentAfter(const TArgumentRef& reference, std::string_view name, std::string_view value,
                                                          TQuoted quoted) {
  TArgumentRef argument = Make(name, value, quoted, false);
  return InsertArgumentAfter(argument, reference) ? argument : nullptr;
}

// clang-format off
const TClass& TArgument::Class() {
  static const TClass& info = Describe<TArgument>("TArgument")
      .Published<&TArgument::Name>("Name")
      .Published<&TArgument::Value>("Value")
      .Published<&TArgument::Quoted>("Quoted")
      .Published<&TArgument::NameSep>("NameSep")
      .Published<&TArgument::Sep>("Sep")
      .Published<&TArgument::QuoteName>("QuoteName");
  return info;
}

const TClass& TCommandLine::Class() {
  static const TClass& info = Describe<TCommandLine>("TCommandLine")
      .Published<&TCommandLine::GetCount>("Count")
      .Published<&TCommandLine::GetAsString>("AsString")
      .Published<&TCommandLine::GetAsString, &TCommandLine::SetText>("CommandLine")
      .Published<&TCommandLine::DefaultValueSeparator>("DefaultValueSeparator")
      .Published<&TCommandLine::DefaultArgumentSeparator>("DefaultArgumentSeparator")
      .Method<&TCommandLine::AddArgumentFromScript>("AddArgument", {"name", "value", "Quoted"})
      .Method<&TCommandLine::AddPasswordArgument>("AddPasswordArgument", {"name", "value", "Quoted"})
      .Method<&TCommandLine::RemoveArgument>("RemoveArgument", {"arg"})
      .Method<&TCommandLine::RemoveArgumentByName>("RemoveArgument2", {"argname"})
      .Method<&TCommandLine::RemoveArgumentByName>("RemoveArgumentByName", {"argname"})
      .Method<&TCommandLine::GetArgument>("GetArgument", {"index"})
      .Method<&TCommandLine::GetArgumentByName>("GetArgumentByName", {"index"});
  return info;
}

}  // namespace Brantex
