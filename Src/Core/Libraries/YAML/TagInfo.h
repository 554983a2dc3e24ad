#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace Brantex {

enum class TYAMLTagType : uint8_t { Standard, Global, Local, Custom, Verbatim, Unresolved };

// The tag of a node, taken apart: "!!str" is standard, "!point" local, "!e!point" custom, "!<uri>" verbatim, a bare URI global.
struct TYAMLTagInfo {
  TYAMLTagInfo() = default;
  TYAMLTagInfo(std::string_view text);  // reads the tag; an empty text is no tag
  TYAMLTagInfo(const char* text) : TYAMLTagInfo(std::string_view(text)) {}
  TYAMLTagInfo(const std::string& text) : TYAMLTagInfo(std::string_view(text)) {}

  TYAMLTagType TagType = TYAMLTagType::Unresolved;
  std::string OriginalText;
  std::string ResolvedTag;  // what the handle stands for, and the suffix
  std::string Handle;       // "!", "!!" or "!name!"
  std::string Suffix;
  std::string Prefix;

  bool IsEmpty() const { return OriginalText.empty() && ResolvedTag.empty(); }
  bool AreEqual(const TYAMLTagInfo& other) const;  // same kind, same resolved tag without regard to case
  bool IsTaggedAs(std::string_view name) const;    // as written or resolved, without regard to case
  std::string ToString() const { return OriginalText.empty() ? ResolvedTag : OriginalText; }
};

namespace TYAMLTagInfoFactory {
TYAMLTagInfo CreateStandardTag(std::string_view tagName);
TYAMLTagInfo CreateLocalTag(std::string_view tagName);
TYAMLTagInfo CreateCustomTag(std::string_view handle, std::string_view suffix, std::string_view prefix);
TYAMLTagInfo CreateVerbatimTag(std::string_view uri);
TYAMLTagInfo CreateUnresolvedTag(std::string_view originalText);

bool IsValidTagHandle(std::string_view handle);
bool IsValidTagSuffix(std::string_view suffix);
bool IsValidTagURI(std::string_view uri);
// Sorts standard tags first, then global, then custom ones, then by name. Negative, zero or positive.
int CompareTagsByPriority(const TYAMLTagInfo& tag1, const TYAMLTagInfo& tag2);
// The full name of a standard type: "int" gives "integer". Another name comes back as it is.
std::string GetStandardTagType(std::string_view tagName);
}  // namespace TYAMLTagInfoFactory

// What "!!" stands for.
inline constexpr std::string_view kYAMLCoreSchemaPrefix = "tag:yaml.org,2002:";

}  // namespace Brantex
