#include "PlugIns/CDBurner2/Xorriso.h"

#include <unistd.h>

#include "Core/Utils/FileInfo.h"
#include "Platform/Files.h"
#include "Platform/Threads.h"
#include "PlugIns/CDBurner2/BurnerBaseAction.h"

namespace Brantex {
namespace {

// Inside double quotes, with codes for what would end them or the line.
std::string QuotedWord(const std::string& word) {
  std::string out = "\"";
  for (const char c : word) {
    const auto byte = uint8_t(c);
    if (byte < 32 || c == '"' || c == '\\') out += {'\\', char('0' + (byte >> 6)), char('0' + (byte >> 3 & 7)), char('0' + (byte & 7))};
    else out += c;
  }
  return out + "\"";
}

}  // namespace

TXorriso& TXorriso::Add(const std::string& command, std::initializer_list<std::string> words) {
  FCommands += command;
  for (const std::string& word : words) FCommands += " " + QuotedWord(word);
  FCommands += "\n";
  return *this;
}

bool TXorriso::Run() {
  const std::string file = TFileInfo::GetUniqueTempFile("corvane-disc", ".txt");
  if (file.empty()) throw EFailAction("There is no folder for temporary files that can be written to.");
  TFinally remove([&] { unlink(file.c_str()); });
  ReplaceFile(file, FCommands, 0600);
  const int result = FAction.RunProgram("xorriso",
                                        {"-no_rc", "-abort_on", "NEVER", "-return_with", "SORRY", "32", "-pkt_output", "on",
                                         "-backslash_codes", "in_double_quotes", "-options_from_file", file},
                                        [&](const std::string& line) { Read(line); });
  if (result == 0 && !FHasFailed) return true;
  if (!FHasFailed && !IsQuiet && !FAction.IsEnding())
    FAction.LogError("The program xorriso ended with the code " + std::to_string(result) + ".");
  return false;
}

std::string TXorriso::ResultAfter(const std::string& begin) const {
  const auto found = std::ranges::find_if(FResults, [&](const std::string& line) { return line.starts_with(begin); });
  return found == FResults.end() ? "" : std::string(Text::Trim(found->substr(begin.size())));
}

// "R:1: " begins a result, "I:1: " a message: "xorriso : WARNING : What is wrong".
void TXorriso::Read(const std::string& line) {
  if (line.size() < 5 || line[1] != ':' || line[3] != ':') return;
  const std::string text = line.substr(5);
  if (line[0] == 'R') return FResults.push_back(text);
  const size_t end = text.find(" : "), next = end == text.npos ? end : text.find(" : ", end + 3);
  const std::string severity = next == text.npos ? "" : std::string(Text::Trim(text.substr(end + 3, next - end - 3)));
  if (OnProgress && (severity.empty() || severity == "UPDATE")) OnProgress(severity.empty() ? text : text.substr(next + 3));
  const bool isFailure = severity == "SORRY" || severity == "MISHAP" || severity == "FAILURE" || severity == "FATAL" || severity == "ABORT";
  FHasFailed |= isFailure;
  if (IsQuiet || FAction.IsEnding()) return;
  if (isFailure) FAction.LogError(text.substr(next + 3));
  if (severity == "WARNING" && LogsWarnings) FAction.LogWarning(text.substr(next + 3));
}

}  // namespace Brantex
