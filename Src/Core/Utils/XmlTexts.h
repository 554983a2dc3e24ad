#pragma once
#include <string>
#include <string_view>

#include "Platform/Xml.h"

// XML as texts. Documents stand in Platform/Xml.h.
namespace Brantex {

// The text with "&", "<", ">" and, if asked for, both quotes as entities; "&" always, so that "&amp;" becomes "&amp;amp;". For a CDATA section only
// "]]>" becomes "]>". What XML can't carry becomes a blank.
std::string EscapeForXML(std::string_view s, bool escapeQuotes, bool isCData = false);
std::string EscapeWithLineEnds(std::string_view s);  // for UnEscapeForXML with `keepLineEnds`
// One level. Every line end comes out as CR LF, unless they are kept.
std::string UnEscapeForXML(std::string_view s, bool keepLineEnds = false);

// The namespace declarations of the root element, for TXmlDocument::SetSelectionNamespaces; the default namespace gets the prefix.
std::string GetNamespacesFromDocumentRootNode(const TXmlDocument& document, std::string_view prefix);

// Never raises: false and the reason when the file was not written; an old file then stays as it was.
bool TransformXMLtoHTML(std::string_view outputFile, std::string_view xslFile, const TXmlDocument& document, std::string& errorText);

}  // namespace Brantex
