/*
 * Joins a source or target with a format to turn texts into documents and back. Reading wraps the
 * source in an input reader, hands it to a parser and returns the first document or the list of
 * them. Writing has two halves: YAMLOf and JSONOf return a function that writes to whatever
 * TYAMLWriter it is given, and ToString, ToStream and ToFile supply that writer and run the
 * function. These functions hold references, so the values and options must outlive the run. Lists
 * take the options of their first document, which is why an empty list has to be dealt with before
 * the options are fetched.
 */
#include "Core/Libraries/YAML/YAML.h"

#include <sstream>
#include <utility>

#include "Core/Libraries/YAML/JSONWriter.h"
#include "Core/Libraries/YAML/Parser.h"
#include "Core/Libraries/YAML/Writer.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

namespace Brantex::TYAML {
namespace {

using TDocuments = std::vector<TYAMLDocument>;

TYAMLParserOptions ForFile(const std::string& fileName, TYAMLParserOptions options) {
  // The options are a copy, so the caller's stay as they are. The name can switch JSON mode on but
  // not off: with JSONMode set, a file a.yaml is still read as JSON.
  options.JSONMode = options.JSONMode || Text::EndsWith(fileName, ".json");
  return options;
}

// What is written, as a function of where to.
auto YAMLOf(const TYAMLDocument& document, const TYAMLEmitOptions& options) {
  // The captured references name the caller's objects, not the parameters, so the function stays
  // valid after YAMLOf has returned, but no longer than the document and the options themselves.
  return [&](TYAMLWriter& writer) { TYAMLWriterImpl(options, writer).WriteDocument(document); };
}
auto YAMLOf(const TYAMLValue& value, const TYAMLEmitOptions& options) {
  return [&](TYAMLWriter& writer) { TYAMLWriterImpl(options, writer).WriteValue(value); };
}
auto YAMLOf(const TDocuments& documents, const TYAMLEmitOptions& options) {
  return [&](TYAMLWriter& writer) {
    // Nothing is put between the documents here: what parts them are the markers, which
    // WithMarkers has to switch on beforehand.
    for (auto& document : documents) YAMLOf(document, options)(writer);
  };
}
auto JSONOf(const TYAMLValue& value, const TYAMLEmitOptions& options) {
  return [&](TYAMLWriter& writer) { TJSONWriterImpl(options, writer).WriteValue(value); };
}
auto JSONOf(const TYAMLDocument& document) { return JSONOf(*document.GetRoot(), document.GetOptions()); }
auto JSONOf(const TDocuments& documents) {
  return [&](TYAMLWriter& writer) {
    for (size_t i = 0; i < documents.size(); ++i) {
      // The opening bracket comes with the first document and a comma with those after it, as in
      // [[1],"x"]. An empty list would give a lone "]", so the callers sort it out first.
      writer.Write(i ? "," : "[");
      JSONOf(*documents[i].GetRoot(), documents.front().GetOptions())(writer);
    }
    writer.Write("]");
  };
}

template <class F>
std::string ToString(F write) {
  // This writer gets no options: Encoding and WriteBOM have no say in a returned string.
  TYAMLStringWriter writer;
  write(writer);
  return writer.Take();
}

template <class F>
void ToStream(std::ostream& stream, const TYAMLEmitOptions& options, F write) {
  TYAMLStreamWriter writer(stream, options.Encoding, options.WriteBOM);
  write(writer);
  writer.Flush();
}

template <class F>
void ToFile(const std::string& fileName, const TYAMLEmitOptions& options, F write) {
  // The text is made in memory first. If writing or encoding throws, ReplaceFile isn't reached and
  // the old file stays as it was.
  std::ostringstream bytes;
  ToStream(bytes, options, write);
  ReplaceFile(fileName, std::move(bytes).str());
}

// Several YAML documents need marks between them.
const TYAMLEmitOptions& WithMarkers(TDocuments& documents) {
  // This is a reference into the first document, so the change outlasts the call and the result
  // stays valid as long as that document does. A single document keeps the setting it has.
  TYAMLEmitOptions& options = documents.front().GetOptions();
  if (documents.size() > 1) options.EmitDocumentMarkers = true;
  return options;
}

TYAMLEmitOptions WithoutBOM(const TDocuments& documents) {
  // A copy, as the documents are const here. JSONOf still lays the array out by the first
  // document's own options; this copy just steers the stream writer.
  TYAMLEmitOptions options = documents.front().GetOptions();
  options.WriteBOM = false;
  return options;
}

}  // namespace

TYAMLDocument CreateMapping() { return TYAMLDocument(std::make_shared<TYAMLMapping>()); }
TYAMLDocument CreateSequence() { return TYAMLDocument(std::make_shared<TYAMLSequence>()); }
TYAMLDocument CreateSet() { return TYAMLDocument(std::make_shared<TYAMLSet>()); }

TYAMLDocument LoadFromString(std::string_view value, const TYAMLParserOptions& options) {
  // The view is copied into a string, so it needs no terminating zero.
  return TYAMLParser(TInputReader(std::string(value)), options).Parse();
}
TYAMLDocument LoadFromStream(std::istream& stream, const TYAMLParserOptions& options) {
  return TYAMLParser(TInputReaderFactory::CreateFromStream(stream), options).Parse();
}
TYAMLDocument LoadFromFile(const std::string& fileName, const TYAMLParserOptions& options) {
  return TYAMLParser(TInputReaderFactory::CreateFromFile(fileName), ForFile(fileName, options)).Parse();
}
std::vector<TYAMLDocument> LoadAllFromString(std::string_view value, const TYAMLParserOptions& options) {
  return TYAMLParser(TInputReader(std::string(value)), options).ParseAll();
}
std::vector<TYAMLDocument> LoadAllFromStream(std::istream& stream, const TYAMLParserOptions& options) {
  return TYAMLParser(TInputReaderFactory::CreateFromStream(stream), options).ParseAll();
}
std::vector<TYAMLDocument> LoadAllFromFile(const std::string& fileName, const TYAMLParserOptions& options) {
  return TYAMLParser(TInputReaderFactory::CreateFromFile(fileName), ForFile(fileName, options)).ParseAll();
}

std::string WriteToString(const TYAMLDocument& document) { return ToString(YAMLOf(document, document.GetOptions())); }
std::string WriteToString(const TYAMLValue& value, const TYAMLEmitOptions& options) { return ToString(YAMLOf(value, options)); }
std::string WriteToString(TDocuments& documents) {
  std::vector<std::string> texts;
  // WithMarkers is called inside the loop, where the list can't be empty. Each text is written
  // apart and then joined, which leaves a blank line between "..." and the next "---"; the stream
  // and file forms have no such line.
  for (auto& document : documents) texts.push_back(ToString(YAMLOf(document, WithMarkers(documents))));
  return Text::Join(texts, "\r\n");
}

void WriteToStream(const TYAMLDocument& document, std::ostream& stream) {
  ToStream(stream, document.GetOptions(), YAMLOf(document, document.GetOptions()));
}
void WriteToStream(const TYAMLValue& value, std::ostream& stream, const TYAMLEmitOptions& options) {
  ToStream(stream, options, YAMLOf(value, options));
}
void WriteToStream(TDocuments& documents, std::ostream& stream) {
  // WithMarkers calls front(), which an empty list doesn't allow. The stream gets nothing then,
  // not even a byte order mark.
  if (documents.empty()) return;
  const TYAMLEmitOptions& options = WithMarkers(documents);
  ToStream(stream, options, YAMLOf(documents, options));
}

void WriteToFile(const TYAMLDocument& document, const std::string& fileName) {
  ToFile(fileName, document.GetOptions(), YAMLOf(document, document.GetOptions()));
}
void WriteToFile(const TYAMLValue& value, const std::string& fileName, const TYAMLEmitOptions& options) {
  ToFile(fileName, options, YAMLOf(value, options));
}
void WriteToFile(TDocuments& documents, const std::string& fileName) {
  // An existing file of that name is left alone, neither emptied nor removed.
  if (documents.empty()) return;
  const TYAMLEmitOptions& options = WithMarkers(documents);
  ToFile(fileName, options, YAMLOf(documents, options));
}

std::string WriteToJSONString(const TYAMLDocument& document) { return ToString(JSONOf(document)); }
std::string WriteToJSONString(const TYAMLValue& value, const TYAMLEmitOptions& options) { return ToString(JSONOf(value, options)); }
// An empty list gives an empty text, not "[]".
std::string WriteToJSONString(const TDocuments& documents) { return documents.empty() ? std::string() : ToString(JSONOf(documents)); }

void WriteToJSONStream(const TYAMLDocument& document, std::ostream& stream) { ToStream(stream, document.GetOptions(), JSONOf(document)); }
void WriteToJSONStream(const TYAMLValue& value, std::ostream& stream, const TYAMLEmitOptions& options) {
  ToStream(stream, options, JSONOf(value, options));
}
void WriteToJSONStream(const TDocuments& documents, std::ostream& stream) {
  if (!documents.empty()) ToStream(stream, WithoutBOM(documents), JSONOf(documents));
}

void WriteToJSONFile(const TYAMLDocument& document, const std::string& fileName) {
  ToFile(fileName, document.GetOptions(), JSONOf(document));
}
void WriteToJSONFile(const TYAMLValue& value, const std::string& fileName, const TYAMLEmitOptions& options) {
  ToFile(fileName, options, JSONOf(value, options));
}
void WriteToJSONFile(const TDocuments& documents, const std::string& fileName) {
  if (!documents.empty()) ToFile(fileName, WithoutBOM(documents), JSONOf(documents));
}

}  // namespace Brantex::TYAML
