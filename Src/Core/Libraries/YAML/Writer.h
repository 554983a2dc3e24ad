#pragma once
#include <string>
#include <string_view>

#include "Core/Libraries/YAML/Document.h"
#include "Core/Libraries/YAML/StreamWriter.h"

namespace Brantex {

// Writes documents as YAML that is read back with the same meaning. A node that stands in several places is written out in each.
class TYAMLWriterImpl {
 public:
  TYAMLWriterImpl(const TYAMLEmitOptions& options, TYAMLWriter& writer) : FOptions(options), FWriter(writer) {}
  void WriteDocument(const TYAMLDocument& document);  // with its directives and markers, as far as the options ask for them
  void WriteValue(const TYAMLValue& value);

 private:
  void WriteNode(const std::string& lead, const TYAMLValue& value, int below, bool startsBelow);
  void WriteCollection(const TYAMLValue& value, int indent);
  void WriteEntries(const TYAMLMapping& mapping, int indent, bool inItem);
  void WriteItem(const TYAMLValue& item, int indent);
  void WriteBlockScalar(const std::string& lead, const TYAMLValue& value, int indent);
  bool ShouldUseFlowStyle(const TYAMLValue& collection) const;
  bool ShouldUseBlockScalar(const TYAMLValue& value) const;

  std::string FlowText(const TYAMLValue& value) const;
  std::string FormatScalar(const TYAMLValue& value) const;
  std::string FormatText(std::string_view text) const;
  std::string GetFormattedTag(const TYAMLValue& value) const;
  bool NeedsQuoting(std::string_view text) const;

  TYAMLEmitOptions FOptions;
  TYAMLWriter& FWriter;
};

}  // namespace Brantex
