#pragma once
#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Platform/Xml.h"

// The XML form of a project: one element for each object, named after its stored name, with one element for each property in it.
namespace Brantex {

namespace TXMLWriter {
TXmlDocument WriteProject(const PProject& project);  // raises for an object without a stored name
}

namespace TXMLReader {
// Raises "Invalid project file" for a document that holds no project. What doesn't convert leaves the property as it is.
// `text`: what the document was read from, for the places of problems.
PProject ReadProject(const TXmlDocument& document, std::string_view text = {});
}  // namespace TXMLReader

}  // namespace Brantex
