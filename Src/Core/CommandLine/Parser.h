#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "Core/CommandLine/Options.h"

namespace Brantex {

struct TCommandLineParseResult {
  std::vector<std::string> Errors;
  TCommandDefinition* Command = nullptr;  // the one that was named
};

// Hands each argument to the option that it belongs to. An argument that begins with "-", "--" or "@" is an option, and so is one that begins with "/"
// when an option has that name; otherwise it is a path. A wrong argument is an error in the result and doesn't keep the others from being read.
class TCommandLineParser {
 public:
  explicit TCommandLineParser(TOptionsRegistry& registry) : FRegistry(registry) {}
  TCommandLineParseResult Parse(const std::vector<std::string>& arguments);

 private:
  struct TOptionText {
    std::string Name, Value;
  };
  void Walk(const std::vector<std::string>& arguments);
  bool IsOption(const std::string& argument);
  TOptionText Cut(std::string_view argument) const;
  void TakePlain(const std::string& argument);
  void Apply(TOptionDefinition& option, const std::string& name, const std::string& value);
  void ReadFile(const std::string& file);
  void Select(TCommandDefinition& command);
  void CheckParameters(TCommandDefinition& command);
  void CheckOptions(TCommandDefinition& command);
  TOptionDefinition* Find(std::string_view name);

  TOptionsRegistry& FRegistry;
  TCommandDefinition* FCurrent = nullptr;
  size_t FNextParameter = 0;
  std::vector<std::filesystem::path> FFiles;  // being read
  TCommandLineParseResult FResult;
};

}  // namespace Brantex
