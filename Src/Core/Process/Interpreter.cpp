#include "Core/Process/Interpreter.h"

#include <filesystem>
#include <fstream>
#include <unordered_map>

#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {

static std::string StartOf(const std::string& file) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(file, error)) return {};
  std::string start(4096, '\0');
  start.resize(size_t(std::ifstream(file, std::ios::binary).read(start.data(), std::streamsize(start.size())).gcount()));
  return start;
}

static bool IsMarked(const std::string& file) {
  using enum std::filesystem::perms;
  std::error_code error;
  return (std::filesystem::status(file, error).permissions() & (owner_exec | group_exec | others_exec)) != none;
}

bool IsUnmarkedScript(const std::string& file) { return StartOf(file).starts_with("#!") && !IsMarked(file); }

std::string WhyNotStarted(const std::string& file) {
  const std::string start = StartOf(file), name = std::filesystem::path(file).filename().string();
  std::error_code error;
  if (start.empty()) return {};
  const std::string line = start.starts_with("#!") ? start.substr(2, start.find('\n') - 2) : std::string(), words(Text::Trim(line));
  const std::string interpreter = words.substr(0, words.find_first_of(" \t"));
  if (!words.empty() && !std::filesystem::exists(interpreter, error))
    return name + " wants to be run by " + interpreter + ", which isn't there.";
  if (!IsMarked(file)) return name + " isn't marked as a program, which \"chmod +x\" does.";
  if (!line.ends_with('\r')) return {};
  return name + " has the line ends of Windows (CR LF), and the system takes the CR for a letter of \"" + words + "\".";
}

std::vector<std::string> InterpreterOf(const std::string& file) {
  static const std::unordered_map<std::string, const char*> languages{
      {".js", "node"},    {".lua", "lua"},   {".php", "php"}, {".pl", "perl"},   {".ps1", "pwsh"},
      {".py", "python3"}, {".r", "Rscript"}, {".rb", "ruby"}, {".tcl", "tclsh"},
  };
  std::string start = StartOf(file);
  if (start.starts_with("\xEF\xBB\xBF")) start.erase(0, 3);
  if (start.starts_with("MZ")) return {"mono"};
  if (start.find('\0') != start.npos) return {};
  if (start.starts_with("#!")) {
    const std::string line(Text::Trim(start.substr(2, start.find('\n') - 2)));
    const size_t blank = line.find_first_of(" \t");
    if (blank == line.npos) return {line};
    return {line.substr(0, blank), std::string(Text::Trim(line.substr(blank)))};  // all behind it is one argument, as for the system
  }
  const std::filesystem::path path(file);
  const std::string ending = Text::Lower(path.extension().string()), name = path.filename().string();
  const bool isForBoth = start.starts_with(":;") || start.starts_with(":<<");  // a shell script that Windows reads as a batch file
  if ((ending == ".bat" || ending == ".cmd") && !isForBoth) throw Exception(name + " is a batch file of Windows, no shell script.");
  if (const auto language = languages.find(ending); language != languages.end())
    throw Exception(name + " doesn't say what runs it: its first line must be #!/usr/bin/env " + language->second + ".");
  return {"/bin/sh"};
}

}  // namespace Brantex
