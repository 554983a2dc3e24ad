#pragma once
#include <string>

#include "Core/Libraries/YAML/Classes.h"
#include "Core/Libraries/YAML/Options.h"
#include "Core/Libraries/YAML/StreamWriter.h"

namespace Brantex {

// Writes a tree of nodes as JSON. Comments, tags and directives have no place there; sets become arrays.
class TJSONWriterImpl {
 public:
  TJSONWriterImpl(const TYAMLEmitOptions& options, TYAMLWriter& writer) : FOptions(options), FWriter(writer) {}
  void WriteValue(const TYAMLValue& value);

 private:
  void WriteCollection(const TYAMLValue& value);
  void WriteBreak();
  std::string FormatScalar(const TYAMLValue& value) const;

  TYAMLEmitOptions FOptions;
  TYAMLWriter& FWriter;
  int FIndentLevel = 0;
};

}  // namespace Brantex
