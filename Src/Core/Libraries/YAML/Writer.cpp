#include "Core/Libraries/YAML/Writer.h"

#include <algorithm>

#include "Core/Libraries/YAML/ScalarTypes.h"
#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

std::string Blanks(int count) { return std::string(size_t(count), ' '); }

std::string CommentBehind(const TYAMLValue& value) {
  std::string comment = value.GetComment();
  return comment.empty() ? comment : " # " + Text::Join(Text::SplitLines(comment), " ");
}

// The letter of the escape for the character at `at`, 0 when it has none; `length` are the character's bytes.
char EscapeLetter(std::string_view text, size_t at, size_t& length) {
  length = 1;
  switch (text[at]) {
    case 0: return '0';
    case 7: return 'a';
    case 8: return 'b';
    case 9: return 't';
    case 10: return 'n';
    case 11: return 'v';
    case 12: return 'f';
    case 13: return 'r';
    case 27: return 'e';
    case '"':
    case '\\': return text[at];
  }
  static constexpr std::pair<std::string_view, char> wide[] = {{"\u0085", 'N'}, {"\u00A0", '_'}, {"\u2028", 'L'}, {"\u2029", 'P'}};
  for (auto& [character, letter] : wide) {
    if (text[at] != character[0] || !text.substr(at).starts_with(character)) continue;
    length = character.size();
    return letter;
  }
  return 0;
}

bool NeedsDoubleQuotes(std::string_view text) {
  size_t length;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '"') continue;
    if (static_cast<unsigned char>(text[i]) < ' ' || text[i] == 0x7F || EscapeLetter(text, i, length)) return true;
  }
  return false;
}

std::string DoubleQuoted(std::string_view text) {
  std::string out = "\"";
  for (size_t i = 0, length; i < text.size(); i += length) {
    if (char letter = EscapeLetter(text, i, length)) out.append({'\\', letter});
    else out += text[i];
  }
  return out += '"';
}

// A line that begins with such a mark is no plain text. A byte order mark would get lost at the start of a file.
bool BeginsLikeMarkup(std::string_view text) {
  return text == "-" || text == "?" || text == "<<" || text.starts_with("\uFEFF") || text.starts_with("- ") || text.starts_with("? ") ||
         text.starts_with("---") || text.starts_with("...");
}

}  // namespace

// ---- Layout ----------------------------------------------------------------------------------------------------------------------------

void TYAMLWriterImpl::WriteDocument(const TYAMLDocument& document) {
  if (FOptions.EmitYAMLDirective) FWriter.WriteLine("%YAML " + document.GetVersion().ToString());
  if (FOptions.EmitTagDirectives) {
    const auto& directives = document.GetTagDirectives();
    for (size_t i = 2; i < directives.size(); ++i) FWriter.WriteLine("%TAG " + directives[i].ToString());  // the first two always hold
  }
  if (FOptions.EmitDocumentMarkers || FOptions.EmitTagDirectives || FOptions.EmitYAMLDirective) FWriter.WriteLine("---");
  WriteValue(*document.GetRoot());
  if (FOptions.EmitDocumentMarkers) FWriter.WriteLine("...");
}

void TYAMLWriterImpl::WriteValue(const TYAMLValue& value) {
  std::string tag = GetFormattedTag(value);
  if (value.IsScalar() || value.IsAlias()) return FWriter.WriteLine(tag + FormatScalar(value) + CommentBehind(value));
  if (!tag.empty()) FWriter.WriteLine(Text::Trim(tag));
  WriteCollection(value, 0);
}

void TYAMLWriterImpl::WriteCollection(const TYAMLValue& value, int indent) {
  for (const std::string& comment : static_cast<const TYAMLCollection&>(value).Comments) {
    for (const std::string& line : Text::SplitLines(comment, true)) FWriter.WriteLine(Blanks(indent) + "# " + line);
  }
  if (value.GetCount() == 0 || ShouldUseFlowStyle(value)) return FWriter.WriteLine(Blanks(indent) + FlowText(value) + CommentBehind(value));
  if (value.IsMapping()) return WriteEntries(static_cast<const TYAMLMapping&>(value), indent, false);
  for (int i = 0; i < value.GetCount(); ++i) {
    const TYAMLValue& item = *value.GetChild(i);
    // A set's members stay on their lines, where the parser takes any kind.
    if (value.IsSet()) FWriter.WriteLine(Blanks(indent) + "? " + GetFormattedTag(item) + FlowText(item) + CommentBehind(item));
    else WriteItem(item, indent);
  }
}

void TYAMLWriterImpl::WriteItem(const TYAMLValue& item, int indent) {
  std::string tag = GetFormattedTag(item);
  if (item.IsMapping() && item.GetCount() == 0) FWriter.WriteLine(Blanks(indent) + "- " + tag + "{}");
  else if (item.IsMapping() && tag.empty()) WriteEntries(static_cast<const TYAMLMapping&>(item), indent, true);
  else WriteNode(Blanks(indent) + "-", item, indent + FOptions.IndentSize, true);
}

// The entries of a mapping that is an item begin behind the dash.
void TYAMLWriterImpl::WriteEntries(const TYAMLMapping& mapping, int indent, bool inItem) {
  for (int i = 0; i < mapping.GetCount(); ++i) {
    const TYAMLValue& value = *mapping.GetChild(i);
    int below = indent + FOptions.IndentSize;
    // Only the dashes of a sequence may stand right below their key.
    if (inItem) below = indent + std::max<int>(FOptions.IndentSize, 2) * (i == 0 && value.IsSequence() && value.GetCount() ? 1 : 2);
    std::string dash = !inItem ? "" : i == 0 ? "- " : "  ";
    bool startsBelow = (inItem && value.IsMapping()) || !ShouldUseFlowStyle(value);
    WriteNode(Blanks(indent) + dash + FormatText(mapping.GetKey(i)) + ":", value, below, startsBelow);
  }
}

// Writes a value behind its key or dash, or a collection on the lines below.
void TYAMLWriterImpl::WriteNode(const std::string& lead, const TYAMLValue& value, int below, bool startsBelow) {
  std::string tag = GetFormattedTag(value);
  if (value.IsCollection() && startsBelow) {
    FWriter.WriteLine(Text::TrimRight(lead + " " + tag));
    WriteCollection(value, below);
  } else if (ShouldUseBlockScalar(value)) {
    WriteBlockScalar(lead + " " + tag, value, below);
  } else {
    FWriter.WriteLine(lead + " " + tag + (value.IsCollection() ? FlowText(value) : FormatScalar(value)) + CommentBehind(value));
  }
}

void TYAMLWriterImpl::WriteBlockScalar(const std::string& lead, const TYAMLValue& value, int indent) {
  static constexpr const char* chomping[] = {"", "-", "+"};
  bool folded = FOptions.BlockScalarStyle == TYAMLBlockScalarStyle::Folded;
  FWriter.WriteLine(lead + (folded ? ">" : "|") + chomping[size_t(FOptions.BlockChompingIndicator)]);
  std::vector<std::string> lines = Text::SplitLines(value.AsString());
  for (size_t i = 0; i < lines.size(); ++i) {
    if (folded && i) FWriter.WriteLine();  // else the reader would join the two
    FWriter.WriteLine(Blanks(indent) + lines[i]);
  }
}

bool TYAMLWriterImpl::ShouldUseFlowStyle(const TYAMLValue& collection) const {
  if (FOptions.Format != TYAMLOutputFormat::Mixed) return FOptions.Format == TYAMLOutputFormat::Flow;
  if (collection.GetCount() > (collection.IsMapping() ? 3 : 5)) return false;
  for (int i = 0; i < collection.GetCount(); ++i) {
    if (collection.GetChild(i)->GetValueType() > TYAMLValueType::String) return false;
  }
  return true;
}

// A text whose first line is empty or indented, or that has a line of blanks, would be read back as another one. So would a folded text
// that has empty lines or blanks around a line.
bool TYAMLWriterImpl::ShouldUseBlockScalar(const TYAMLValue& value) const {
  const std::string& text = value.GetRawValue();
  if (FOptions.BlockScalarStyle == TYAMLBlockScalarStyle::None || !value.IsString()) return false;
  if (text.find_first_of("\r\n") == text.npos) return false;
  if (static_cast<unsigned char>(text[0]) <= ' ') return false;
  bool folded = FOptions.BlockScalarStyle == TYAMLBlockScalarStyle::Folded;
  return std::ranges::none_of(Text::SplitLines(text), [&](const std::string& line) {
    return folded ? line.empty() || Text::Trim(line) != line : !line.empty() && Text::IsBlank(line);
  });
}

// ---- Texts -----------------------------------------------------------------------------------------------------------------------------

// A value as it stands between brackets. A missing value could not be read back there.
std::string TYAMLWriterImpl::FlowText(const TYAMLValue& value) const {
  if (value.IsNull()) return "null";
  if (!value.IsCollection()) return FormatScalar(value);
  std::string text;
  for (int i = 0; i < value.GetCount(); ++i) {
    const TYAMLValue& child = *value.GetChild(i);
    if (i) text += ", ";
    if (value.IsMapping()) text += FormatText(static_cast<const TYAMLMapping&>(value).GetKey(i)) + ": ";
    text += GetFormattedTag(child) + FlowText(child);
  }
  return value.IsMapping() ? "{" + text + "}" : "[" + text + "]";
}

std::string TYAMLWriterImpl::FormatScalar(const TYAMLValue& value) const {
  switch (value.GetValueType()) {
    case TYAMLValueType::Null: return FOptions.EmitExplicitNull ? "null" : "";
    case TYAMLValueType::Boolean: return value.AsBoolean() ? "true" : "false";
    case TYAMLValueType::Integer:
    case TYAMLValueType::Float: return value.NumberText();
    case TYAMLValueType::Timestamp:
      if (value.GetRawValue().find_first_not_of("0123456789-+:.TZ ") == std::string::npos) return value.GetRawValue();
      [[fallthrough]];
    default: return FormatText(value.AsString());
  }
}

// A text or key, in quotes where it would be taken for something else without.
std::string TYAMLWriterImpl::FormatText(std::string_view text) const {
  if (!NeedsQuoting(text)) return std::string(text);
  return NeedsDoubleQuotes(text) ? DoubleQuoted(text) : "'" + Text::Replace(text, "'", "''") + "'";
}

bool TYAMLWriterImpl::NeedsQuoting(std::string_view text) const {
  if (FOptions.QuoteStrings || text.empty() || text.front() == ' ' || text.back() == ' ') return true;
  if (text.find_first_of("!#%&'*,:>@[]`{|}\"") != text.npos || NeedsDoubleQuotes(text)) return true;
  std::string digits(text);
  return IsScalarValue(text, false) != TYAMLValueType::String || TryStrToFloat(text) || DropDigitSeparators(digits) ||
         HasInvalidCharacters(text) || BeginsLikeMarkup(text);
}

std::string TYAMLWriterImpl::GetFormattedTag(const TYAMLValue& value) const {
  std::string tag = FOptions.EmitTags ? value.GetTag() : std::string();
  return tag.empty() ? tag : tag + " ";
}

}  // namespace Brantex
