#pragma once
#include <istream>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Libraries/YAML/Document.h"
#include "Core/Libraries/YAML/Options.h"
#include "Core/Libraries/YAML/Utils.h"

// Reads and writes YAML and JSON. JSON is read without any option too:
//
//   TYAMLDocument answer = TYAML::LoadFromString(body);
//   TYAMLNode token;
//   if (answer.GetRoot()->TryGetValue("access_token", token)) use(token->AsString());
//
// A text that is neither raises EYAMLParseException; one that is nested or large beyond reason does so too.
namespace Brantex::TYAML {

TYAMLDocument CreateMapping();  // new documents with an empty root
TYAMLDocument CreateSequence();
TYAMLDocument CreateSet();

// The first document of a text, or all of them. A file named *.json is read in JSON mode.
TYAMLDocument LoadFromString(std::string_view value, const TYAMLParserOptions& options = {});
TYAMLDocument LoadFromStream(std::istream& stream, const TYAMLParserOptions& options = {});
TYAMLDocument LoadFromFile(const std::string& fileName, const TYAMLParserOptions& options = {});
std::vector<TYAMLDocument> LoadAllFromString(std::string_view value, const TYAMLParserOptions& options = {});
std::vector<TYAMLDocument> LoadAllFromStream(std::istream& stream, const TYAMLParserOptions& options = {});
std::vector<TYAMLDocument> LoadAllFromFile(const std::string& fileName, const TYAMLParserOptions& options = {});

// Documents are written with their own options, several with those of the first one, where the marks between documents stay switched on.
// A file is replaced whole; no documents make no file.
std::string WriteToString(const TYAMLDocument& document);
std::string WriteToString(const TYAMLValue& value, const TYAMLEmitOptions& options = {});
std::string WriteToString(std::vector<TYAMLDocument>& documents);
void WriteToStream(const TYAMLDocument& document, std::ostream& stream);
void WriteToStream(const TYAMLValue& value, std::ostream& stream, const TYAMLEmitOptions& options = {});
void WriteToStream(std::vector<TYAMLDocument>& documents, std::ostream& stream);
void WriteToFile(const TYAMLDocument& document, const std::string& fileName);
void WriteToFile(const TYAMLValue& value, const std::string& fileName, const TYAMLEmitOptions& options = {});
void WriteToFile(std::vector<TYAMLDocument>& documents, const std::string& fileName);

// Several documents become one JSON array.
std::string WriteToJSONString(const TYAMLDocument& document);
std::string WriteToJSONString(const TYAMLValue& value, const TYAMLEmitOptions& options = {});
std::string WriteToJSONString(const std::vector<TYAMLDocument>& documents);
void WriteToJSONStream(const TYAMLDocument& document, std::ostream& stream);
void WriteToJSONStream(const TYAMLValue& value, std::ostream& stream, const TYAMLEmitOptions& options = {});
void WriteToJSONStream(const std::vector<TYAMLDocument>& documents, std::ostream& stream);
void WriteToJSONFile(const TYAMLDocument& document, const std::string& fileName);
void WriteToJSONFile(const TYAMLValue& value, const std::string& fileName, const TYAMLEmitOptions& options = {});
void WriteToJSONFile(const std::vector<TYAMLDocument>& documents, const std::string& fileName);

}  // namespace Brantex::TYAML
