/*
 * Turns the tokens of one text into trees of nodes by recursive descent with a single token of
 * lookahead. FToken holds the next token not yet used: a method that parses a construct starts
 * with FToken on its first token and leaves it on the first one behind. ParseValue picks the
 * method for a value, and collections call it again for their children, handing down the owner
 * whose column decides what still belongs to a block. Anchors, version and tag directives last for
 * one document, while the node count runs on over the whole text.
 */
#include "Core/Libraries/YAML/Parser.h"

#include <algorithm>
#include <memory>
#include <set>
#include <utility>

#include "Core/Libraries/YAML/ScalarTypes.h"
#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

using enum TYAMLTokenKind;

// Handed down where no tag has been read; a tag reaches a value only through ParseTaggedValue.
const TYAMLTagInfo kNoTag;

// Any kind but RBracket gets the text for a brace, so callers pass only the two closing kinds.
std::string Unmatched(TYAMLTokenKind closing) {
  return closing == RBracket ? "Unexpected closing bracket \"]\" - no matching opening bracket"
                             : "Unexpected closing brace \"}\" - no matching opening brace";
}

bool IsWordStart(std::string_view text) {
  return !text.empty() && (text[0] == '_' || (text[0] >= 'A' && text[0] <= 'Z') || (text[0] >= 'a' && text[0] <= 'z'));
}

}  // namespace

// One level of nesting, for as long as it lives.
class TYAMLParser::TLevel {
 public:
  // The levels in below are not entered but count against the limit: an alias brings a value that
  // is already built. At depth 5 with below = 3, FDepth becomes 6 and FDeepest at least 9.
  explicit TLevel(TYAMLParser& parser, int below = 0) : FParser(parser) {
    ++parser.FDepth;
    parser.FDeepest = std::max(parser.FDeepest, parser.FDepth + below);
    if (parser.FDepth + below > kYAMLMaxDepth) parser.Fail("Maximum nesting depth exceeded");
  }
  ~TLevel() { --FParser.FDepth; }

 private:
  TYAMLParser& FParser;
};

// The first token is read here, since the other methods expect FToken to be filled.
TYAMLParser::TYAMLParser(TInputReader reader, const TYAMLParserOptions& options) : FLexer(std::move(reader), options), FOptions(options) {
  ResetDirectives();
  NextToken();
}

// Overwrites FToken, so callers save its Value, Position, Column or IsKey first if they need them
// later.
void TYAMLParser::NextToken() { FLexer.Next(FToken); }

void TYAMLParser::FailUnexpected() const { Fail("Unexpected token in value context : " + NameOf(FToken.Kind)); }

void TYAMLParser::ExpectColon() {
  SkipComments();
  if (FToken.Kind != Colon) Fail("Expected Colon but got " + NameOf(FToken.Kind));
  NextToken();
}

// The sum is not reset between documents, so the limit holds for a whole stream.
void TYAMLParser::CountNodes(size_t count) {
  FNodes += count;
  if (FNodes > YAMLMaxNodes) Fail("Maximum document size exceeded");
}

// ---- Documents -------------------------------------------------------------------------------------------------------------------------

TYAMLDocument TYAMLParser::Parse() {
  SkipProlog();
  // The start mark is optional. An empty text goes on to ParseRoot as well and gives a null root.
  if (FToken.Kind == DocStart) NextToken();
  TYAMLNode root = ParseRoot();
  return TYAMLDocument(root, FVersion, FTagDirectives);
}

std::vector<TYAMLDocument> TYAMLParser::ParseAll() {
  std::vector<TYAMLDocument> documents;
  for (SkipProlog(); FToken.Kind != EndOfFile; SkipProlog()) {
    bool started = FToken.Kind == DocStart;
    if (started) NextToken();
    // A start mark alone makes a null document, so "---" followed by "--- last" gives two. Without
    // a mark there has to be some content; a lone end mark adds nothing.
    if (started || !AtDocumentEnd()) documents.emplace_back(ParseRoot(), FVersion, FTagDirectives);
    if (FToken.Kind == DocEnd) NextToken();
    // Aliases and directives do not reach into the next document. This has to come before
    // SkipProlog runs again, because that reads the directives of the next one.
    FAnchors.clear();
    ResetDirectives();
  }
  // The result has at least one document, even for a text without content.
  if (documents.empty()) documents.emplace_back(std::make_shared<TYAMLValue>());
  return documents;
}

bool TYAMLParser::AtDocumentEnd() const { return FToken.Kind == EndOfFile || FToken.Kind == DocStart || FToken.Kind == DocEnd; }

TYAMLNode TYAMLParser::ParseRoot() {
  // The null parent marks the root for ParseScalar, GiveComments and the check behind a closing
  // bracket. The default owner has column -1, so a root may start at any column.
  TYAMLNode root = ParseValue(nullptr, kNoTag, {});
  SkipComments();
  if (!AtDocumentEnd()) FailUnexpected();  // it would get lost
  return root;
}

// ---- Values ----------------------------------------------------------------------------------------------------------------------------

bool TYAMLParser::Belongs(const TOwner& owner) const {
  // Between brackets, columns mean nothing. In a block, the first token of a line has to stand
  // deeper than the owner: in "a:" with "b: 1" right below, b has the column of a, so a gets null.
  // A dash in that column does belong to a key, but not to another dash, or an empty item would
  // swallow its successor.
  if (FToken.InFlow) return FToken.Kind != EndOfFile;
  if (AtDocumentEnd()) return false;
  return !FToken.FirstInLine || FToken.Column > owner.Column ||
         (owner.IsKey && FToken.Kind == SequenceItem && FToken.Column == owner.Column);
}

TYAMLNode TYAMLParser::ParseValue(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner) {
  TLevel level(*this);
  CountNodes(1);
  SkipComments();
  // A missing value still becomes a node and its tag is applied to an empty text: "a: !!str" gives
  // "" rather than null.
  if (!Belongs(owner)) return MakeScalar(TYAMLValueType::Null, {}, tag, parent, FToken.Position);
  switch (FToken.Kind) {
    case Value:
    // A block mapping has no opening token. Its first key announces it and is still in FToken when
    // ParseMapping starts.
    case QuotedString: return FToken.IsKey ? ParseMapping(parent, tag, owner) : ParseScalar(parent, tag);
    case Literal:
    case Folded: return ParseScalar(parent, tag);
    case SequenceItem: return ParseSequence(parent, tag);
    case SetItem: return ParseSet(parent, tag);
    case LBracket: return ParseFlowSequence(parent, tag);
    case LBrace: return ParseFlowMapping(parent, tag);
    // Anchors and tags call ParseValue again with the same owner, so they may come in either
    // order. Each takes a nesting level, which also bounds a long row of them.
    case Anchor: return ParseAnchoredValue(parent, tag, owner);
    case Alias: return ParseAlias();
    case Tag: return ParseTaggedValue(parent, owner);
    case RBracket:
    case RBrace: Fail(Unmatched(FToken.Kind));
    default: FailUnexpected();
  }
}

TYAMLNode TYAMLParser::ParseScalar(const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  size_t position = FToken.Position;
  TYAMLValueType type = TYAMLValueType::String;
  std::string text = std::move(FToken.Value);
  bool plain = FToken.Kind == Value;
  NextToken();
  if (plain) {
    // Two plain texts in a row at the root are most likely a key that lacks its colon. FToken has
    // moved on by now, so the saved position is reported.
    if (!parent && FToken.Kind == Value && IsWordStart(text)) FLexer.Fail("Missing colon after key \"" + text + "\"", position);
    // Has to come before the type is determined: 1_000 becomes 1000 and then counts as an integer.
    // Quoted and block texts skip all this and stay strings unless a tag says otherwise.
    DropDigitSeparators(text);
    type = IsScalarValue(text, FOptions.JSONMode);
    if (type == TYAMLValueType::String) CheckPlainText(text, position);
  }
  TYAMLNode node = MakeScalar(type, std::move(text), tag, parent, position);
  TakeSameLineComment(*node);
  return node;
}

TYAMLNode TYAMLParser::MakeScalar(TYAMLValueType type, std::string&& text, const TYAMLTagInfo& tag, const TYAMLNode& parent,
                                  size_t position) const {
  // The node's constructor knows no place in the text, so its failure is raised again with the
  // position of the scalar. For "a: !!int abc" that is column 10, where abc starts, not the tag.
  try {
    return std::make_shared<TYAMLValue>(type, std::move(text), tag, parent);
  } catch (const Exception& e) {  // the text does not fit the tag
    FLexer.Fail(e.what(), position);
  }
}

void TYAMLParser::CheckPlainText(const std::string& text, size_t position) const {
  if (FOptions.JSONMode) {
    // Only texts that were not recognized as a number, a literal or the like get here, so a valid
    // true or 12 never meets these checks.
    if (text.find(':') != text.npos) FLexer.Fail("Unexpected colon in JSON: " + text, position);
    if (text.size() > 2 && text[0] == '0' && std::string_view("BOXbox").find(text[1]) != std::string_view::npos) {
      FLexer.Fail("Invalid number format in JSON: \"" + text + "\". JSON does not support hex, octal, or binary number literals.",
                  position);
    }
    // The comparison ignores case. That is why true and false are listed: the exact words have a
    // type of their own already, but True arrives here as a string.
    for (const char* word : {"yes", "no", "on", "off", "truth", "true", "false", "~"}) {
      if (!Text::Same(text, word)) continue;
      FLexer.Fail("Invalid literal value in JSON: \"" + text + "\". JSON only supports true, false, null, numbers, and quoted strings.",
                  position);
    }
  }
  if (HasInvalidCharacters(text)) FLexer.Fail("Invalid characters in unquoted string: \"" + text + "\"", position);
}

TYAMLNode TYAMLParser::ParseMapping(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner) {
  auto mapping = std::make_shared<TYAMLMapping>(tag, parent);
  // Has to happen before the first value is parsed, or a nested collection would take the comments
  // that stand above this one.
  GiveComments(*mapping, parent);
  // The keys below a key stand at least where the first one does; those of an item anywhere behind its dash.
  int least = owner.IsKey && FToken.FirstInLine ? FToken.Column : owner.Column + 1;
  // Holds only keys written in this mapping, not merged ones, so a key may override what "<<"
  // brought in without being a duplicate. It stays empty unless duplicates are errors.
  std::set<std::string> ownKeys;
  do {
    bool plain = FToken.Kind == Value;
    if (plain && FOptions.JSONMode) Fail("Object keys must be quoted strings in JSON");
    if (FOptions.DuplicateKeyBehavior == TYAMLDuplicateKeyBehavior::Error && !ownKeys.insert(FToken.Value).second) {
      Fail("duplicated mapping key : \"" + FToken.Value + "\"");
    }
    std::string key = std::move(FToken.Value);
    // Taken before NextToken, because the column of this key decides which of the following tokens
    // belong to its value.
    TOwner self{FToken.Column, true};
    NextToken();
    TYAMLNode value = ParseValue(mapping, kNoTag, self);
    // A quoted "<<" is an ordinary key. Store replaces an entry and a merge does not, so the
    // mapping's own keys win wherever the merge key stands.
    if (plain && key == "<<") Merge(*mapping, value);
    else mapping->Store(std::move(key), std::move(value));
    // The loop has to see the next real token. A key that is deeper than needed still continues
    // this mapping: "c: 1" with an indented "d: 2" below gives two entries side by side.
    SkipComments();
  } while (FToken.IsKey && (!FToken.FirstInLine || FToken.InFlow || FToken.Column >= least));
  CheckBlockEnd(least);
  return mapping;
}

// What stands at least as deep as the block is part of it. The rest of the document must not get lost behind a broken line.
void TYAMLParser::CheckBlockEnd(int least) const {
  // A token further left is left to an enclosing block, which makes the same check with its own
  // column, and at last to ParseRoot.
  if (FToken.InFlow || AtDocumentEnd() || FToken.Column < least) return;
  bool text = FToken.Kind == Value || FToken.Kind == QuotedString;
  if (text && !FToken.IsKey) Fail("Missing colon after key \"" + FToken.Value + "\"");
  FailUnexpected();
}

// A merge key takes a mapping or a sequence of them; the entries that are there already win.
void TYAMLParser::Merge(TYAMLMapping& mapping, const TYAMLNode& value) {
  auto merge = [&](const TYAMLNode& source) {
    if (!source->IsMapping()) return;
    // Paid before the entries are copied, so the limit stops the work and not just the result.
    CountNodes(10 * size_t(source->GetCount()));  // a short text makes many of these
    mapping.MergeMapping(static_cast<TYAMLMapping&>(*source));
  };
  merge(value);
  if (!value->IsSequence()) return;
  // Goes in order, and since existing entries win, an earlier source beats a later one.
  for (int i = 0; i < value->GetCount(); ++i) merge(value->GetChild(i));
}

TYAMLNode TYAMLParser::ParseSequence(const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  auto sequence = std::make_shared<TYAMLSequence>(tag, parent);
  GiveComments(*sequence, parent);
  TOwner dash{FToken.Column, false};
  // Items share exactly one column. In "- - d" with "  - e" below, the inner sequence starts at
  // column 3 and takes e, while the outer one waits for a dash at column 1.
  while (FToken.Kind == SequenceItem && FToken.Column == dash.Column) {
    NextToken();
    sequence->Append(ParseValue(sequence, kNoTag, dash));
    SkipComments();
  }
  // The dash column itself is left out, because a sequence may stand right below its key, and then
  // the next key of the outer mapping has that very column.
  CheckBlockEnd(dash.Column + 1);
  return sequence;
}

TYAMLNode TYAMLParser::ParseSet(const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  static const char* unsupported = "complex keys in non flow format are not currently supported";
  auto set = std::make_shared<TYAMLSet>(tag, parent);
  GiveComments(*set, parent);
  TOwner mark{FToken.Column, false};
  while (FToken.Kind == SetItem && FToken.Column == mark.Column) {
    NextToken();
    // Only a member on the line of its mark is read, and a colon behind it, which would give it a
    // value, is refused below.
    if (FToken.FirstInLine) Fail(unsupported);
    set->Append(ParseValue(set, kNoTag, mark));
    SkipComments();
    if (FToken.Kind == Colon) Fail(unsupported);
  }
  CheckBlockEnd(mark.Column + 1);
  return set;
}

// ---- Brackets --------------------------------------------------------------------------------------------------------------------------

TYAMLNode TYAMLParser::ParseFlowSequence(const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  auto sequence = std::make_shared<TYAMLSequence>(tag, parent);
  GiveComments(*sequence, parent);
  NextToken();
  SkipComments();
  bool json = FOptions.JSONMode, more = FToken.Kind != RBracket;
  if (json && FToken.Kind == Comma) Fail("Missing array element: array cannot start with comma in JSON");
  while (more) {
    // Outside JSON, ParseValue would read such a key as the start of a mapping inside the
    // sequence.
    if (json && FToken.IsKey) Fail("Invalid syntax: object key-value pairs are not allowed in JSON arrays");
    sequence->Append(ParseValue(sequence, kNoTag, {}));
    SkipComments();
    more = FToken.Kind == Comma;
    if (!more) break;
    NextToken();
    SkipComments();
    if (json && FToken.Kind == Comma) Fail("Missing array element: consecutive commas are not allowed in JSON");
    if (json && FToken.Kind == RBracket) Fail("Missing array element: trailing comma is not allowed in JSON");
  }
  if (FToken.Kind == EndOfFile) Fail("Unexpected end of file in flow sequence (missing \"]\")");
  if (FToken.Kind != RBracket) Fail("Expected \",\" or \"]\" in flow sequence");
  NextToken();
  // The comment goes first, since CheckAfterRoot would take it for an unexpected token.
  TakeSameLineComment(*sequence);
  if (!parent) CheckAfterRoot("bracket");
  return sequence;
}

TYAMLNode TYAMLParser::ParseFlowMapping(const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  auto mapping = std::make_shared<TYAMLMapping>(tag, parent);
  // Converted once, because ParseValue takes a TYAMLNode by reference and each call would
  // otherwise make a temporary one.
  const TYAMLNode self = mapping;
  GiveComments(*mapping, parent);
  NextToken();
  SkipComments();
  for (bool more = FToken.Kind != RBrace; more;) {
    if (FToken.Kind == EndOfFile) Fail("Unexpected end of file in flow mapping (expected key)");
    if (FToken.Kind != Value && FToken.Kind != QuotedString) Fail("Expected key in flow mapping");
    if (FToken.Kind == Value && FOptions.JSONMode) Fail("Object keys must be quoted strings in JSON");
    std::string key = std::move(FToken.Value);
    // IsKey means that the lexer has already dealt with the colon; otherwise the colon is still to
    // come as a token of its own.
    bool complete = FToken.IsKey;
    NextToken();
    if (!complete) ExpectColon();
    mapping->Store(std::move(key), ParseValue(self, kNoTag, {}));
    SkipComments();
    more = FToken.Kind == Comma;
    if (!more) break;
    NextToken();
    SkipComments();
  }
  if (FToken.Kind != RBrace) Fail("Expected \",\" or \"}\" in flow mapping");
  NextToken();
  TakeSameLineComment(*mapping);
  if (!parent) CheckAfterRoot("brace");
  return mapping;
}

// Nothing but a comment may follow the last bracket of a document on its line.
void TYAMLParser::CheckAfterRoot(const std::string& closer) const {
  // What starts on a later line is left to ParseRoot, which refuses it unless the document ends
  // there.
  if (FToken.Kind == EndOfFile || FToken.FirstInLine) return;
  if (FToken.Kind == Value || FToken.Kind == QuotedString) Fail("Unexpected text after closing " + closer);
  if (FToken.Kind == Comma) Fail("Unexpected comma after closing " + closer);
  // The closer is "brace" or "bracket". A bracket of the other kind falls through to the general
  // message.
  if (FToken.Kind == (closer == "brace" ? RBrace : RBracket)) Fail(Unmatched(FToken.Kind));
  Fail("Unexpected token after closing " + closer + ": " + NameOf(FToken.Kind));
}

// ---- Anchors and tags ------------------------------------------------------------------------------------------------------------------

TYAMLNode TYAMLParser::ParseAnchoredValue(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner) {
  std::string name = std::move(FToken.Value);
  size_t position = FToken.Position;
  NextToken();
  // Measures the depth of this value alone: for "&a [1]" the sequence and its item go two levels
  // below FDepth, so Depth is 2.
  int deepest = std::exchange(FDeepest, FDepth);
  TYAMLNode value = ParseValue(parent, tag, owner);
  // Registered only after the value is complete, so "&a [1, *a]" finds no anchor and no tree can
  // contain itself.
  if (!FAnchors.emplace(name, TAnchor{value, FDeepest - FDepth}).second) FLexer.Fail("Anchor \"" + name + "\" already defined", position);
  // An enclosing anchor has to count these levels too.
  FDeepest = std::max(deepest, FDeepest);
  return value;
}

TYAMLNode TYAMLParser::ParseAlias() {
  auto anchor = FAnchors.find(FToken.Value);
  if (anchor == FAnchors.end()) Fail("Undefined alias \"" + FToken.Value + "\"");
  // Each link of a chain of aliases adds to the depth, though no text is nested. Without this,
  // short lines could build a tree too deep for recursive code.
  TLevel level(*this, anchor->second.Depth);
  NextToken();
  // The same node is shared, not copied, and keeps the parent it got where the anchor stands.
  return anchor->second.Value;
}

TYAMLNode TYAMLParser::ParseTaggedValue(const TYAMLNode& parent, const TOwner& owner) {
  TYAMLTagInfo tag = ResolveTag(FToken.Value);
  size_t position = FToken.Position;
  NextToken();
  TYAMLNode value = ParseValue(parent, tag, owner);
  // A set written with question marks is one already. A mapping or sequence with this tag is read
  // as such first and then converted.
  if (!tag.IsTaggedAs("!!set") || value->IsSet()) return value;
  if (!value->IsCollection()) FLexer.Fail("Cannot apply !!set tag to scalar value", position);
  return ToSet(value, parent, tag);
}

TYAMLNode TYAMLParser::ToSet(const TYAMLNode& value, const TYAMLNode& parent, const TYAMLTagInfo& tag) {
  auto set = std::make_shared<TYAMLSet>(tag, parent);
  for (int i = 0; i < value->GetCount(); ++i) {
    // A mapping gives its keys and loses its values: "!!set {a: 1, b: 2}" holds a and b.
    set->AddValue(value->IsMapping() ? static_cast<TYAMLMapping&>(*value).GetKey(i) : value->GetChild(i)->AsString());
  }
  return set;
}

// A "%TAG !" directive says what "!name" stands for. Other tags keep their text, so that they are written as they were read.
std::string TYAMLParser::ResolveTag(const std::string& tag) const {
  // The first directive is the one for "!": ResetDirectives puts it there, and ParseTAGDirective
  // only changes it in place or appends others. With the prefix "tag:example,2000:", "!pt" becomes
  // "!<tag:example,2000:pt>"; "!!int" has a second mark and stays.
  const std::string& prefix = FTagDirectives.front().Prefix;
  if (prefix == "!" || tag.starts_with("!<") || tag.find('!', 1) != tag.npos) return tag;
  return prefix.starts_with('!') ? prefix + tag.substr(1) : "!<" + prefix + tag.substr(1) + ">";
}

// ---- Comments --------------------------------------------------------------------------------------------------------------------------

void TYAMLParser::SkipComments() {
  for (; FToken.Kind == Comment; NextToken()) {
    if (!FToken.Value.empty()) FPendingComments.push_back(std::move(FToken.Value));
  }
}

void TYAMLParser::GiveComments(TYAMLCollection& collection, const TYAMLNode& parent) {
  // Comments kept back here stay pending until a nested collection takes them.
  if (FPendingComments.empty() || (FIsDocumentLevel && !parent)) return;
  collection.Comments = std::exchange(FPendingComments, {});
  FIsDocumentLevel = false;
}

void TYAMLParser::TakeSameLineComment(TYAMLValue& value) {
  // Has to be called right after the token that ends the value, before SkipComments would put the
  // comment among the pending ones.
  if (FToken.Kind != Comment || FToken.FirstInLine) return;
  if (!FToken.Value.empty()) value.SetComment(FToken.Value);
  NextToken();
}

// ---- Directives ------------------------------------------------------------------------------------------------------------------------

// What stands before a document.
void TYAMLParser::SkipProlog() {
  for (SkipComments(); FToken.Kind == Directive; SkipComments()) {
    // The directive stays in FToken meanwhile, so that a failure shows its place.
    ProcessDirective(FToken.Value);
    NextToken();
  }
}

void TYAMLParser::ResetDirectives() {
  FVersion = {};
  FHasYAMLDirective = false;
  // The entry for "!" has to stay first, as ResolveTag relies on it.
  FTagDirectives = {{"!", "!"}, {std::string(kYAMLCoreSchemaPrefix), "!!"}};
}

void TYAMLParser::ProcessDirective(std::string_view text) {
  // Without a space the whole text is the name. For "%YAML 1.1" the gap is 5, the name "YAML" and
  // the parameters "1.1". Directives with other names are ignored.
  size_t gap = std::min(text.find(' '), text.size());
  std::string name(text.substr(1, gap - 1)), parameters(Text::Trim(text.substr(gap)));
  if (Text::Same(name, "YAML")) ParseYAMLDirective(parameters);
  if (Text::Same(name, "TAG")) ParseTAGDirective(parameters);
}

void TYAMLParser::ParseYAMLDirective(const std::string& parameters) {
  if (std::exchange(FHasYAMLDirective, true)) Fail("Multiple YAML directives are not allowed in the same document");
  size_t dot = parameters.find('.');
  if (dot == parameters.npos) Fail("Invalid YAML directive format, expected \"major.minor\"");
  auto major = TryStrToInt(parameters.substr(0, dot), false), minor = TryStrToInt(parameters.substr(dot + 1), false);
  // Numbers that the casts to int would change are refused as well.
  if (!major || !minor || *major != int(*major) || *minor != int(*minor)) Fail("Invalid YAML version numbers");
  FVersion = {int(*major), int(*minor)};
  if (*major > 1) Fail("Unsupported YAML version " + parameters + " - major version " + std::to_string(*major) + " not supported");
  // Minor versions above 1.2 pass without this check; the others have to be compatible with 1.2.
  if ((*major != 1 || *minor <= 2) && !FVersion.IsCompatible({1, 2})) Fail("Incompatible YAML version " + parameters);
}

void TYAMLParser::ParseTAGDirective(const std::string& parameters) {
  if (parameters.empty()) Fail("TAG directive requires handle and prefix");
  std::vector<std::string> parts = Text::Split(parameters, ' ');
  // Several spaces in a row leave empty parts.
  std::erase(parts, "");
  if (parts.size() < 2) Fail("TAG directive requires both handle and prefix");
  const std::string& handle = parts[0];
  if (!handle.starts_with('!')) Fail("TAG handle must start with \"!\"");
  if (!handle.ends_with('!')) Fail("Named TAG handle must end with \"!\"");
  // A known handle gets the new prefix in its old place. The limit of 1000 includes the two
  // entries that ResetDirectives makes.
  auto known = std::ranges::find(FTagDirectives, handle, &TYAMLTagDirective::Handle);
  if (known != FTagDirectives.end()) known->Prefix = parts[1];
  else if (FTagDirectives.size() == 1000) Fail("Maximum document size exceeded");
  else FTagDirectives.push_back({parts[1], handle});
}

}  // namespace Brantex
