#pragma once
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"
#include "Platform/Text.h"

// What the command line of a host program accepts. The host describes it once and owns the registry; TCommandLineParser reads arguments with it.
namespace Brantex {

struct ECommandLineError : Exception {
  using Exception::Exception;
};

// An option with a name, or a positional parameter.
struct TOptionDefinition {
  std::string LongName;
  std::string ShortName;  // may be empty; for a parameter the name that is shown
  std::string HelpText;
  bool HasValue = false;  // must be followed by a value
  bool Required = false;
  bool Repeatable = false;                               // only told in the usage
  bool IsOptionFile = false;                             // names a file with further arguments, one in each line
  bool IsUnnamed = false;                                // a positional parameter
  std::function<void(const std::string& value)> Invoke;  // takes the value; raises when it is a bad one
  bool WasFound = false;                                 // in the last parse

  const std::string& ShownName() const { return IsUnnamed && !ShortName.empty() ? ShortName : LongName; }
};

struct TCommandDefinition {
  std::string Name;
  std::string Alias;  // another name that is accepted
  std::string Description;
  std::string HelpText;
  std::string Usage;
  bool Visible = true;
  std::vector<std::string> Examples;  // arguments only
  std::deque<TOptionDefinition> Options;

  // By the long or short name of a named option, without case; where two have the same name the later one. None when there is none.
  TOptionDefinition* FindOption(std::string_view name);
  TOptionDefinition* Parameter(size_t index);  // the positional parameters, in order
};

class TOptionsRegistry {
 public:
  TOptionsRegistry();
  TOptionsRegistry(const TOptionsRegistry&) = delete;
  TOptionsRegistry& operator=(const TOptionsRegistry&) = delete;

  // Its options are accepted with every command, and without one.
  TCommandDefinition& GetDefaultCommand() { return FDefaultCommand; }
  TCommandDefinition& RegisterCommand(TCommandDefinition command);  // raises when the name is taken
  TCommandDefinition* GetCommandByName(std::string_view name);      // without case; none when not registered

  // Lines for the console.
  std::vector<std::string> Usage();
  std::vector<std::string> Usage(std::string_view commandName);

  std::string NameValueSeparator = ":";  // a blank: the value is the next argument
  size_t DescriptionTab = 35;            // the width of the column of names
  size_t ConsoleWidth;                   // without limit when the output is no console

 private:
  void AddOptions(std::vector<std::string>& lines, TCommandDefinition& command) const;
  void AddColumns(std::vector<std::string>& lines, std::string head, const std::string& text, size_t width) const;
  TCommandDefinition FDefaultCommand;
  std::map<std::string, TCommandDefinition, Text::LessNoCase> FCommands;
};

// "True", "Yes", "On", "1", "+" and the like; an option without a value is true. Raises for a text that is neither true nor false.
bool StringToBoolean(std::string_view text);

}  // namespace Brantex
