#include "Core/Libraries/YAML/JSONWriter.h"

#include <algorithm>
#include <cmath>

#include "Core/Libraries/YAML/Utils.h"

namespace Brantex {
namespace {

std::string Quoted(std::string_view text) {
  std::string out = "\"";
  TYAMLCharUtils::EscapeStringForJSON(text, out);
  return out += '"';
}

// JSON knows neither a leading plus sign nor leading zeros.
std::string JSONNumber(std::string text) {
  size_t digits = text.starts_with('-') || text.starts_with('+');
  size_t first = std::min(text.find_first_not_of('0', digits), text.size());
  if (first == text.size() || text[first] < '0' || text[first] > '9') --first;  // one zero stays
  text.erase(digits, first - digits);
  return text.starts_with('+') ? text.substr(1) : text;
}

}  // namespace

void TJSONWriterImpl::WriteValue(const TYAMLValue& value) {
  if (value.IsCollection()) WriteCollection(value);
  else FWriter.Write(FormatScalar(value));
}

void TJSONWriterImpl::WriteCollection(const TYAMLValue& value) {
  auto mapping = value.IsMapping() ? static_cast<const TYAMLMapping*>(&value) : nullptr;
  FWriter.Write(mapping ? "{" : "[");
  ++FIndentLevel;
  for (int i = 0; i < value.GetCount(); ++i) {
    if (i) FWriter.Write(",");
    WriteBreak();
    if (mapping) FWriter.Write(Quoted(mapping->GetKey(i)) + (FOptions.PrettyPrint ? ": " : ":"));
    WriteValue(*value.GetChild(i));
  }
  --FIndentLevel;
  if (value.GetCount()) WriteBreak();
  FWriter.Write(mapping ? "}" : "]");
}

void TJSONWriterImpl::WriteBreak() {
  if (FOptions.PrettyPrint) FWriter.Write("\r\n" + std::string(size_t(FOptions.IndentSize * FIndentLevel), ' '));
}

std::string TJSONWriterImpl::FormatScalar(const TYAMLValue& value) const {
  switch (value.GetValueType()) {
    case TYAMLValueType::Null: return "null";
    case TYAMLValueType::Boolean: return value.AsBoolean() ? "true" : "false";
    case TYAMLValueType::Integer: return JSONNumber(value.NumberText());
    case TYAMLValueType::Float: {
      std::string text = value.NumberText();
      return text.ends_with('f') || text.ends_with('n') ? "null" : JSONNumber(text);  // JSON has no infinity
    }
    default: return Quoted(value.AsString());
  }
}

}  // namespace Brantex
