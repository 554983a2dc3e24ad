#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Variables/ExpandedText.h"
#include "Platform/ClassTable.h"

namespace Brantex {

class TArgumentSplitter;

enum TQuoted { qtNone, qtSingle, qtDouble, qtAutoSingle, qtAutoDouble };
CORVANE_ENUM(TQuoted, "qtNone", "qtSingle", "qtDouble", "qtAutoSingle", "qtAutoDouble")

// One argument of a command line: a name, a value or both.
class TArgument : public TObject {
 public:
  CORVANE_CLASS(TArgument)
  TArgument() = default;
  TArgument(std::string_view name, std::string_view value, bool password = false) : Name(name), Value(value), FPassword(password) {}

  std::string Name;
  std::string Value;
  TQuoted Quoted = qtAutoDouble;
  std::string NameSep = " ";  // between name and value
  std::string Sep = " ";      // before the next argument
  bool QuoteName = false;     // quotes the name of an argument without a value

  std::string GetAsString() const { return Render(Name, Value); }
  std::string GetAsLogString() const;  // a password reads "****"
  void AddTo(TArgumentSplitter& splitter) const;
  // Several arguments at once, as an expression of the project gave them.
  void SetText(TExpandedText text);
  const TExpandedText* GetText() const { return Name == FShownText ? FText.get() : nullptr; }  // none once the name is another

 private:
  std::string Render(const std::string& name, const std::string& value) const;
  bool FPassword = false;
  std::shared_ptr<const TExpandedText> FText;
  std::string FShownText;
};

// The arguments for a program, in order. Renders as one text for people and files, as a masked text for the log, and as the list that the program
// gets: there a quoted value is one element whatever it holds, so that no value can add arguments.
class TCommandLine : public TObject {
 public:
  CORVANE_CLASS(TCommandLine)
  using TArgumentRef = std::shared_ptr<TArgument>;

  std::string DefaultValueSeparator = " ";  // NameSep and Sep of the arguments that are added from now on
  std::string DefaultArgumentSeparator = " ";
  std::function<void(const std::string& password)> OnPassword;  // told of each one that is added

  std::string GetAsString() const { return Join(&TArgument::GetAsString); }
  std::string GetAsLogString() const { return Join(&TArgument::GetAsLogString); }
  std::vector<std::string> GetArguments() const;

  TArgumentRef AddArgument(std::string_view name, std::string_view value, TQuoted quoted);
  TArgumentRef AddText(TExpandedText text);
  // The same, but quotes that are asked for also hold for a text that stands alone, unless it is a switch.
  TArgumentRef AddArgumentFromScript(std::string_view name, std::string_view value, TQuoted quoted);
  TArgumentRef AddPasswordArgument(std::string_view name, std::string_view value, TQuoted quoted);
  void RemoveArgument(const TArgumentRef& argument);
  void RemoveArgumentByName(std::string_view name);
  void Clear() { FArguments.clear(); }
  void SetText(const std::string& text) {  // in the place of all arguments; it is parted as a person would read it
    Clear();
    if (!text.empty()) AddArgument(text, {}, qtNone);
  }

  int GetCount() const { return int(FArguments.size()); }
  TArgumentRef GetArgument(int index) const;                    // none when out of range
  TArgumentRef GetArgumentByName(std::string_view name) const;  // the first; names compare exactly

  // Nothing is added, and none returned, when the reference is not in the list.
  TArgumentRef AddArgumentBefore(const TArgumentRef& reference, std::string_view name, std::string_view value, TQuoted quoted);
  TArgumentRef AddArgumentAfter(const TArgumentRef& reference, std::string_view name, std::string_view value, TQuoted quoted);
  bool InsertArgumentBefore(const TArgumentRef& argument, const TArgumentRef& reference) { return Insert(argument, reference, 0); }
  bool InsertArgumentAfter(const TArgumentRef& argument, const TArgumentRef& reference) { return Insert(argument, reference, 1); }
  // The same with the first argument of that name as the reference.
  TArgumentRef AddArgumentBefore(std::string_view reference, std::string_view name, std::string_view value, TQuoted quoted) {
    return AddArgumentBefore(GetArgumentByName(reference), name, value, quoted);
  }
  TArgumentRef AddArgumentAfter(std::string_view reference, std::string_view name, std::string_view value, TQuoted quoted) {
    return AddArgumentAfter(GetArgumentByName(reference), name, value, quoted);
  }
  bool InsertArgumentBefore(const TArgumentRef& argument, std::string_view reference) {
    return InsertArgumentBefore(argument, GetArgumentByName(reference));
  }
  bool InsertArgumentAfter(const TArgumentRef& argument, std::string_view reference) {
    return InsertArgumentAfter(argument, GetArgumentByName(reference));
  }

 private:
  TArgumentRef Make(std::string_view name, std::string_view value, TQuoted quoted, bool password) const;
  bool Insert(const TArgumentRef& argument, const TArgumentRef& reference, int offset);
  std::string Join(std::string (TArgument::*form)() const) const;
  std::vector<TArgumentRef> FArguments;
};

}  // namespace Brantex
