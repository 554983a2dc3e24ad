#pragma once
#include <initializer_list>
#include <string>
#include <utility>

#include "Core/Process/CommandLine.h"

namespace Brantex {

class TMwAction;

// Expand gives it: a path that is absolute, for a tool that starts in a folder of its own.
struct TFullPath : std::string {
  using std::string::operator=;
  static TFullPath Of(const TExpandedText& text);
};

// A property whose value goes into a tool's command line.
struct TToolValue {
  template <class T>
  TToolValue(const char* name, const T& text, const char* caption, bool isRequired = false)
      : Name(name), Text(text), Caption(caption), IsRequired(isRequired), IsPath(Brantex::IsPath(TextKindOf<T>())) {}
  const char* Name;  // the switch before it; empty for none
  const std::string& Text;
  const char* Caption;  // in the log, when it can't be expanded
  bool IsRequired, IsPath;
};

// Expands the value and adds it unless it is empty. False when that failed, or when it is required and empty: the log says so.
bool AddValue(TMwAction& action, TCommandLine& builder, TQuoted quoted, const TToolValue& value);
bool AddValues(TMwAction& action, TCommandLine& builder, TQuoted quoted,
               std::initializer_list<TToolValue> values);  // ends at the first failure
// The same for a tool that starts in a folder of its own: relative paths become absolute.
bool AddFullValues(TMwAction& action, TCommandLine& builder, TQuoted quoted, std::initializer_list<TToolValue> values);
// One argument NAME=VALUE, whatever both hold. The name ends in what parts it from the value.
void AddNameAndValue(TCommandLine& builder, const std::string& name, const std::string& value);
void AddSwitches(TCommandLine& builder, std::initializer_list<std::pair<bool, const char*>> switches);  // those that are set

std::string AsHexadecimal(int exitCode);  // "$0000002A"

// For GetStartingDir of a tool that runs where the user says: without a folder it runs in the engine's, after a warning.
std::string ExpandWorkingFolder(TMwAction& action, const TFolderName& folder);

}  // namespace Brantex
