#include "Core/CommandLine/Options.h"

#include <sys/ioctl.h>
#include <unistd.h>

namespace Brantex {
namespace {

size_t GetConsoleWidth() {
  winsize size{};
  return isatty(STDOUT_FILENO) && ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0 && size.ws_col > 0 ? size.ws_col : std::string::npos / 2;
}

std::string ProgramName() {
  std::error_code none;
  return Text::Lower(std::filesystem::read_symlink("/proc/self/exe", none).stem().string());
}

// Breaks behind blanks, commas and hyphens; a longer word stays whole.
std::vector<std::string> Wrap(const std::string& text, size_t width) {
  constexpr const char* breaks = " \t,-";
  std::vector<std::string> lines;
  for (std::string_view rest : Text::SplitLines(text)) {
    while (rest.size() > width) {
      size_t at = width ? rest.find_last_of(breaks, width - 1) : rest.npos;
      if (at == rest.npos) at = rest.find_first_of(breaks, width);
      if (at == rest.npos) break;
      lines.emplace_back(Text::Trim(rest.substr(0, at + 1)));
      rest.remove_prefix(at + 1);
    }
    if (!Text::IsBlank(rest)) lines.emplace_back(Text::Trim(rest));
  }
  if (lines.empty()) lines.emplace_back();
  return lines;
}

}  // namespace

TOptionDefinition* TCommandDefinition::FindOption(std::string_view name) {
  auto named = [&](const TOptionDefinition& option) {
    return !option.IsUnnamed && !name.empty() && (Text::Same(option.LongName, name) || Text::Same(option.ShortName, name));
  };
  auto found = std::find_if(Options.rbegin(), Options.rend(), named);
  return found == Options.rend() ? nullptr : &*found;
}

TOptionDefinition* TCommandDefinition::Parameter(size_t index) {
  for (TOptionDefinition& option : Options) {
    if (option.IsUnnamed && index-- == 0) return &option;
  }
  return nullptr;
}

TOptionsRegistry::TOptionsRegistry() : ConsoleWidth(GetConsoleWidth()) { FDefaultCommand.Visible = false; }

TCommandDefinition& TOptionsRegistry::RegisterCommand(TCommandDefinition command) {
  std::string name = command.Name;
  auto [place, added] = FCommands.emplace(name, std::move(command));
  if (!added) throw ECommandLineError("Duplicates not allowed : " + name);
  return place->second;
}

TCommandDefinition* TOptionsRegistry::GetCommandByName(std::string_view name) {
  auto command = FCommands.find(name);
  if (command == FCommands.end() && !name.empty()) {
    command = std::find_if(FCommands.begin(), FCommands.end(), [&](const auto& entry) { return Text::Same(entry.second.Alias, name); });
  }
  return command == FCommands.end() ? nullptr : &command->second;
}

void TOptionsRegistry::AddColumns(std::vector<std::string>& lines, std::string head, const std::string& text, size_t width) const {
  if (head.size() < DescriptionTab) head.resize(DescriptionTab, ' ');
  for (const std::string& part : Wrap(text, width)) {
    lines.push_back(head + part);
    head.assign(DescriptionTab, ' ');
  }
}

void TOptionsRegistry::AddOptions(std::vector<std::string>& lines, TCommandDefinition& command) const {
  std::vector<const TOptionDefinition*> options;
  for (const TOptionDefinition& option : command.Options) options.push_back(&option);
  std::stable_sort(options.begin(), options.end(), [](auto a, auto b) { return Text::Compare(a->LongName, b->LongName) < 0; });
  for (const TOptionDefinition* option : options) {
    std::string head = option->IsUnnamed ? " <" + option->ShownName() + ">" : " -" + option->LongName;
    if (!option->IsUnnamed && !option->ShortName.empty()) head += "|-" + option->ShortName;
    if (option->HasValue) head += NameValueSeparator + "<" + option->LongName + ">";
    head += option->Repeatable ? " +" : "  ";
    size_t before = lines.size();
    AddColumns(lines, head, option->HelpText, ConsoleWidth > DescriptionTab ? ConsoleWidth - DescriptionTab - 1 : 0);
    if (lines.size() > before + 1) lines.emplace_back();
  }
}

std::vector<std::string> TOptionsRegistry::Usage(std::string_view commandName) {
  TCommandDefinition* command = GetCommandByName(commandName);
  if (!command) return {"Unknown command : " + std::string(commandName)};
  std::vector<std::string> lines{"Usage: " + ProgramName() + " " + command->Usage, "", command->Description};
  if (!command->HelpText.empty()) lines.insert(lines.end(), {"", command->HelpText});
  lines.insert(lines.end(), {"", "Options:"});
  AddOptions(lines, *command);
  AddOptions(lines, FDefaultCommand);
  if (!command->Examples.empty()) lines.insert(lines.end(), {"", "Examples :"});
  for (const std::string& example : command->Examples) lines.insert(lines.end(), {"", "  " + ProgramName() + " " + example});
  return lines;
}

std::vector<std::string> TOptionsRegistry::Usage() {
  std::vector<std::string> lines{""};
  if (FCommands.empty()) {
    lines.insert(lines.end(), {"", "Usage : " + ProgramName() + " [options]"});
  } else {
    lines.insert(lines.end(), {"Usage : " + ProgramName() + " [command] [options]", "", "Commands :"});
  }
  for (const auto& [name, command] : FCommands) {
    if (!command.Visible) continue;
    AddColumns(lines, " " + command.Name, command.Description, ConsoleWidth > DescriptionTab + 1 ? ConsoleWidth - DescriptionTab - 2 : 0);
    lines.emplace_back();
  }
  lines.insert(lines.end(), {"", "Options:"});
  AddOptions(lines, FDefaultCommand);
  return lines;
}

bool StringToBoolean(std::string_view text) {
  auto isOneOf = [&](std::initializer_list<const char*> words) {
    return std::any_of(words.begin(), words.end(), [&](const char* word) { return Text::Same(text, word); });
  };
  if (isOneOf({"True", "T", "+", "Yes", "Y", "On", "Enable", "Enabled", "1", "-1", ""})) return true;
  if (isOneOf({"False", "F", "-", "No", "N", "Off", "Disable", "Disabled", "0"})) return false;
  throw ECommandLineError("Invalid value, not boolean");
}

}  // namespace Brantex
