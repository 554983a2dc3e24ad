#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Libraries/YAML/Document.h"
#include "Core/Libraries/YAML/Lexer.h"

namespace Brantex {

// Builds documents from the tokens of one text. Every failure is an EYAMLParseException with its place.
class TYAMLParser {
 public:
  TYAMLParser(TInputReader reader, const TYAMLParserOptions& options);
  TYAMLDocument Parse();  // the first document; what follows it is not looked at
  std::vector<TYAMLDocument> ParseAll();

 private:
  // The key or dash that a value belongs to. The value stands on its line or deeper; a sequence also right below its key.
  struct TOwner {
    int Column = -1;
    bool IsKey = false;
  };
  struct TAnchor {
    TYAMLNode Value;
    int Depth;  // levels in the value
  };
  class TLevel;

  [[noreturn]] void Fail(const std::string& message) const { FLexer.Fail(message, FToken.Position); }
  [[noreturn]] void FailUnexpected() const;
  void NextToken();
  void ExpectColon();
  bool AtDocumentEnd() const;
  bool Belongs(const TOwner& owner) const;

  TYAMLNode ParseRoot();
  TYAMLNode ParseValue(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner);
  TYAMLNode ParseScalar(const TYAMLNode& parent, const TYAMLTagInfo& tag);
  void CheckPlainText(const std::string& text, size_t position) const;
  TYAMLNode MakeScalar(TYAMLValueType type, std::string&& text, const TYAMLTagInfo& tag, const TYAMLNode& parent, size_t position) const;
  TYAMLNode ParseMapping(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner);
  void CheckBlockEnd(int least) const;
  TYAMLNode ParseSequence(const TYAMLNode& parent, const TYAMLTagInfo& tag);
  TYAMLNode ParseSet(const TYAMLNode& parent, const TYAMLTagInfo& tag);
  TYAMLNode ParseFlowSequence(const TYAMLNode& parent, const TYAMLTagInfo& tag);
  TYAMLNode ParseFlowMapping(const TYAMLNode& parent, const TYAMLTagInfo& tag);
  void CheckAfterRoot(const std::string& closer) const;
  TYAMLNode ParseAnchoredValue(const TYAMLNode& parent, const TYAMLTagInfo& tag, const TOwner& owner);
  TYAMLNode ParseAlias();
  TYAMLNode ParseTaggedValue(const TYAMLNode& parent, const TOwner& owner);
  TYAMLNode ToSet(const TYAMLNode& value, const TYAMLNode& parent, const TYAMLTagInfo& tag);
  std::string ResolveTag(const std::string& tag) const;
  void Merge(TYAMLMapping& mapping, const TYAMLNode& value);
  void CountNodes(size_t count);

  void SkipComments();
  void GiveComments(TYAMLCollection& collection, const TYAMLNode& parent);
  void TakeSameLineComment(TYAMLValue& value);

  void ResetDirectives();
  void SkipProlog();
  void ProcessDirective(std::string_view text);
  void ParseYAMLDirective(const std::string& parameters);
  void ParseTAGDirective(const std::string& parameters);

  TYAMLLexer FLexer;
  TYAMLParserOptions FOptions;
  TYAMLToken FToken;
  std::map<std::string, TAnchor> FAnchors;
  std::vector<std::string> FPendingComments;  // those that no collection has taken yet
  bool FIsDocumentLevel = true;               // none has taken any: the first comments of a text are not the root's
  TYAMLVersionDirective FVersion;
  bool FHasYAMLDirective = false;
  std::vector<TYAMLTagDirective> FTagDirectives;
  int FDepth = 0;
  int FDeepest = 0;  // since the innermost anchor
  size_t FNodes = 0;
};

}  // namespace Brantex
