#include "Core/Libraries/YAML/TagInfo.h"

#include <utility>

#include "Platform/Text.h"

namespace Brantex {
namespace {

TYAMLTagInfo Make(TYAMLTagType type, std::string original, std::string resolved, std::string_view handle = {}, std::string_view suffix = {},
                  std::string_view prefix = {}) {
  TYAMLTagInfo tag;
  tag.TagType = type;
  tag.OriginalText = std::move(original);
  tag.ResolvedTag = std::move(resolved);
  tag.Handle = handle, tag.Suffix = suffix, tag.Prefix = prefix;
  return tag;
}

bool OnlyHas(std::string_view text, std::string_view marks) {
  for (char c : text) {
    bool alphanumeric = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    if (!alphanumeric && marks.find(c) == marks.npos) return false;
  }
  return true;
}

TYAMLTagInfo Parse(std::string_view text) {
  using namespace TYAMLTagInfoFactory;
  if (text.empty() || text == "?" || text == "!") return CreateUnresolvedTag(text);
  if (text.size() > 3 && text.starts_with("!<") && text.ends_with('>')) return CreateVerbatimTag(text.substr(2, text.size() - 3));
  if (text.starts_with("!!")) return CreateStandardTag(text.substr(2));
  if (text[0] == '!') {
    size_t second = text.find('!', 1);
    if (second == text.npos) return CreateLocalTag(text.substr(1));
    // What its handle stands for is not known here.
    return Make(TYAMLTagType::Custom, std::string(text), std::string(text), text.substr(0, second + 1), text.substr(second + 1));
  }
  if (text.find(':') != text.npos) return Make(TYAMLTagType::Global, std::string(text), std::string(text));
  return CreateUnresolvedTag(text);
}

}  // namespace

TYAMLTagInfo::TYAMLTagInfo(std::string_view text) : TYAMLTagInfo(Parse(Text::Trim(text))) {}

bool TYAMLTagInfo::AreEqual(const TYAMLTagInfo& other) const {
  return TagType == other.TagType && Text::Same(ResolvedTag, other.ResolvedTag);
}
bool TYAMLTagInfo::IsTaggedAs(std::string_view name) const { return Text::Same(ResolvedTag, name) || Text::Same(OriginalText, name); }

namespace TYAMLTagInfoFactory {

TYAMLTagInfo CreateStandardTag(std::string_view tagName) {
  std::string name(tagName);
  return Make(TYAMLTagType::Standard, "!!" + name, std::string(kYAMLCoreSchemaPrefix) + name, "!!", tagName, kYAMLCoreSchemaPrefix);
}

TYAMLTagInfo CreateLocalTag(std::string_view tagName) {
  std::string text = "!" + std::string(tagName);
  return Make(TYAMLTagType::Local, text, text, "!", tagName, "!");
}

TYAMLTagInfo CreateCustomTag(std::string_view handle, std::string_view suffix, std::string_view prefix) {
  std::string end(suffix);
  return Make(TYAMLTagType::Custom, std::string(handle) + end, std::string(prefix) + end, handle, suffix, prefix);
}

TYAMLTagInfo CreateVerbatimTag(std::string_view uri) {
  std::string text(uri);
  return Make(TYAMLTagType::Verbatim, "!<" + text + ">", text);
}

TYAMLTagInfo CreateUnresolvedTag(std::string_view originalText) { return Make(TYAMLTagType::Unresolved, std::string(originalText), {}); }

bool IsValidTagHandle(std::string_view handle) {
  return handle.size() >= 2 && handle.front() == '!' && handle.back() == '!' && OnlyHas(handle.substr(1, handle.size() - 2), "-_");
}
bool IsValidTagSuffix(std::string_view suffix) { return !suffix.empty() && OnlyHas(suffix, "%-./:@_~"); }
bool IsValidTagURI(std::string_view uri) { return uri.find(':') != uri.npos; }

int CompareTagsByPriority(const TYAMLTagInfo& tag1, const TYAMLTagInfo& tag2) {
  for (TYAMLTagType type : {TYAMLTagType::Standard, TYAMLTagType::Global, TYAMLTagType::Custom}) {
    if ((tag1.TagType == type) != (tag2.TagType == type)) return tag1.TagType == type ? -1 : 1;
  }
  return Text::Compare(tag1.ResolvedTag, tag2.ResolvedTag);
}

std::string GetStandardTagType(std::string_view tagName) {
  static constexpr std::pair<std::string_view, std::string_view> names[] = {{"str", "string"},   {"int", "integer"},  {"real", "float"},
                                                                            {"bool", "boolean"}, {"seq", "sequence"}, {"map", "mapping"}};
  for (auto& [name, full] : names) {
    if (tagName == name) return std::string(full);
  }
  return std::string(tagName);
}

}  // namespace TYAMLTagInfoFactory
}  // namespace Brantex
