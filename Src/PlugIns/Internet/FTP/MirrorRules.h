#pragma once
#include "Core/Utils/Masks.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Strings.h"
#include "PlugIns/Internet/FTP/MirrorPlan.h"

namespace Brantex {

// What a mirror leaves alone on both sides: files without one of its endings, and what its exclusions name ("File Name=...", "File Mask=...",
// "RegEx=...").
class TMirrorRules {
 public:
  static std::vector<std::string> OneInEachLine(const TStrings& exclusions);  // people write several in one line, too
  static std::string FaultIn(const TStrings& exclusions);                     // what would exclude nothing would publish what it names
  static std::vector<std::string> DoubtsIn(const TStrings& exclusions);

  void SetEndings(const std::string& text);  // with commas between them
  // Raises when an expression or a mask can't be read. What matches nothing as it is written is told.
  void Exclude(const std::string& kind, const std::string& value, const std::function<bool(const std::string& name)>& isHere,
               const std::function<void(const std::string& doubt)>& tell);
  void ExcludeMask(const std::string& mask) { FExclusions.emplace_back().Mask.emplace(mask); }

  bool HasEnding(const std::string& name) const;
  bool IsExcluded(const std::string& path, const TMirrorEntry& entry) const { return Has(FExclusions, path, entry); }
  bool IsMeant(const std::string& path, const TMirrorEntry& entry) const;  // by an exclusion that matches nothing as it is written

 private:
  struct TEnding {
    std::string Text;  // with its dot; empty for names without one
    std::optional<TWildcard> Mask;
  };
  struct TExclusion {
    std::string Name;  // of a file, for rules of this kind
    std::optional<TMask> Mask;
    bool IsAnywhere = false;  // the mask: it is one of names, not of paths
    std::optional<TRegularExpression> Expression;
    bool HasSlash = false;    // the expression; else it is written for paths with "|"
    bool IsNegative = false;  // likewise: it says what isn't excluded
  };
  static bool Has(const std::vector<TExclusion>& rules, const std::string& path, const TMirrorEntry& entry);
  static void Add(std::vector<TExclusion>& rules, const std::string& kind, const std::string& value,
                  const std::function<void(const std::string& doubt)>& tell);

  bool FHasEndings = false;
  std::vector<TEnding> FEndings;
  std::vector<TExclusion> FExclusions, FMeant;
};

}  // namespace Brantex
