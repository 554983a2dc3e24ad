// Reads any bytes as YAML and as JSON. What could be read must be read again, with the same meaning, from every form it is written in.
#include <cstdio>
#include <cstdlib>

#include "Core/Libraries/YAML/YAML.h"

using namespace Brantex;

namespace {

// The compact JSON serves as the meaning of a document: two texts are taken as the same if it is
// equal.
std::string AsJSON(const TYAMLDocument& document) { return TYAML::WriteToJSONString(*document.GetRoot(), {.PrettyPrint = false}); }

void CheckSame(const std::string& expected, const std::string& text, const TYAMLParserOptions& options) {
  std::string again;
  try {
    again = AsJSON(TYAML::LoadFromString(text, options));
  } catch (const Exception& e) {
    // The message takes the place of the JSON, so a text that can't be read back differs from what
    // was expected and is reported like a wrong value.
    again = e.what();
  }
  if (again == expected) return;
  std::fprintf(stderr, "written:\n%s\nmeans:   %s\ninstead: %s\n", text.c_str(), again.c_str(), expected.c_str());
  std::abort();
}

void ReadAndRewrite(std::string_view bytes, const TYAMLParserOptions& options) {
  TYAMLDocument document;
  std::string json;
  try {
    document = TYAML::LoadFromString(bytes, options);
    json = AsJSON(document);
  } catch (const EYAMLParseException&) {
    // Input that is no YAML is no finding. Other kinds of exceptions aren't caught here and end
    // the fuzzer.
    return;
  }
  // The JSON has to pass the parser's JSON mode and come out as itself.
  CheckSame(json, json, {.JSONMode = true});
  for (auto format : {TYAMLOutputFormat::Block, TYAMLOutputFormat::Flow, TYAMLOutputFormat::Mixed}) {
    // Three formats with two indents give six texts, each read with the default options.
    for (int indent : {1, 2}) CheckSame(json, TYAML::WriteToString(*document.GetRoot(), {.IndentSize = indent, .Format = format}), {});
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, size_t size) {
  std::string_view bytes(reinterpret_cast<const char*>(data), size);
  ReadAndRewrite(bytes, {});
  ReadAndRewrite(bytes, {.JSONMode = true});
  try {
    // Reads the bytes as a series of documents, with duplicate keys as errors; nothing is
    // compared, it just has to return or throw a parse error.
    TYAML::LoadAllFromString(bytes, {.DuplicateKeyBehavior = TYAMLDuplicateKeyBehavior::Error});
  } catch (const EYAMLParseException&) {
  }
  return 0;
}
