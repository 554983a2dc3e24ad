#pragma once
#include <algorithm>
#include <cstdint>

#include "Platform/Encoding.h"

// How YAML and JSON are read and written.
namespace Brantex {

enum class TYAMLDuplicateKeyBehavior : uint8_t { Overwrite, Error };

struct TYAMLParserOptions {
  TYAMLDuplicateKeyBehavior DuplicateKeyBehavior = TYAMLDuplicateKeyBehavior::Overwrite;
  bool JSONMode = false;  // refuses what JSON does not allow
};

enum class TYAMLOutputFormat : uint8_t { Block, Flow, Mixed };  // Mixed: small collections of scalars on one line
enum class TYAMLBlockScalarStyle : uint8_t { None, Literal, Folded };
enum class TYAMLBlockChompingIndicator : uint8_t { Clip, Strip, Keep };

// A setting that takes a smaller number as its least.
template <int Least>
class TAtLeast {
 public:
  TAtLeast(int value) : FValue(std::max(value, Least)) {}
  operator int() const { return FValue; }

 private:
  int FValue;
};

struct TYAMLEmitOptions {
  // Both formats.
  TEncoding Encoding = TEncoding::UTF8;  // of streams and files
  bool WriteBOM = false;
  TAtLeast<1> IndentSize = 2;
  // JSON only.
  bool PrettyPrint = true;
  // YAML only.
  TYAMLOutputFormat Format = TYAMLOutputFormat::Block;
  TYAMLBlockScalarStyle BlockScalarStyle = TYAMLBlockScalarStyle::None;  // of texts with several lines; None quotes them
  TYAMLBlockChompingIndicator BlockChompingIndicator = TYAMLBlockChompingIndicator::Clip;
  TAtLeast<80> MaxLineLength = 80;  // is kept, but no line is broken
  bool QuoteStrings = false;
  bool EmitExplicitNull = false;
  bool EmitTags = true;
  bool EmitDocumentMarkers = false;
  bool EmitYAMLDirective = false;
  bool EmitTagDirectives = false;
};

}  // namespace Brantex
