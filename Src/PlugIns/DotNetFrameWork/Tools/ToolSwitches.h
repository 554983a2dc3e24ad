#pragma once
#include <initializer_list>
#include <string>
#include <variant>

#include "Core/Actions/Base.h"
#include "Core/Process/CommandLine.h"

namespace Brantex {

// The absolute path that a property names: a tool that starts in another folder would look for a relative one there.
bool TryExpandFullPath(TMwAction& action, const std::string& caption, const std::string& value, std::string& path, bool failIfBlank = true);

// One argument NAME=VALUE, whatever both hold. The name ends in what parts it from the value.
void AddNameAndValue(TCommandLine& builder, const std::string& name, const std::string& value);

std::string AsHexadecimal(int exitCode);  // "$0000002A"

// One switch of a command-line tool and the property that it stands for: a Boolean adds the name alone, a text the name and its value unless that is
// empty. The name ends in what parts it from the value. Files and folders become absolute.
template <class T>
struct TToolSwitch {
  const char* Name;
  std::variant<bool T::*, std::string T::*, TFileName T::*, TFolderName T::*> Property;
  const char* Caption = "";
  bool IsRequired = false;
};

// Adds the switches of a table in its order. False, once it is logged, when a value can't be expanded or a required one is empty.
template <class T>
bool AddSwitches(T& action, TCommandLine& builder, std::initializer_list<TToolSwitch<std::type_identity_t<T>>> switches, TQuoted quoted = qtDouble) {
  for (const TToolSwitch<T>& one : switches) {
    if (const auto flag = std::get_if<bool T::*>(&one.Property)) {
      if (action.**flag) builder.AddArgument(one.Name, {}, qtNone);
      continue;
    }
    std::string value;
    const auto text = std::get_if<std::string T::*>(&one.Property);
    const auto file = std::get_if<TFileName T::*>(&one.Property);
    const bool isExpanded = text   ? action.TryExpandExpression(one.Caption, action.**text, value, one.IsRequired)
                            : file ? TryExpandFullPath(action, one.Caption, action.**file, value, one.IsRequired)
                                   : TryExpandFullPath(action, one.Caption, action.*std::get<TFolderName T::*>(one.Property), value, one.IsRequired);
    if (!isExpanded) return false;
    if (!value.empty()) builder.AddArgument(one.Name, value, quoted);
  }
  return true;
}

}  // namespace Brantex
