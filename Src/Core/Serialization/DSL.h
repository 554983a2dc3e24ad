#pragma once
#include <string>
#include <string_view>

#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Platform/Encoding.h"

// The text form of a project: each object is its stored name and a block "begin ... end" with its properties and then its child objects.
namespace Brantex {

namespace TDSLReader {
// The project in the bytes of a file. Raises with the place of every syntax error; values that don't convert and properties that an object
// doesn't have are passed over.
PProject LoadFromStream(std::string_view bytes);
}  // namespace TDSLReader

namespace TDSLWriter {
// The bytes of a file, mark included. Raises when an object has no stored name; the message names the objects above it.
std::string WriteToStream(const PProject& project, const TEncoding& encoding);
std::string WriteText(const PProject& project);
// An object of the project with all below it, as it stands there at this indentation; in UTF-8.
std::string WriteObject(const PProject& project, TSerializableObject& object, size_t indent);
}  // namespace TDSLWriter

// Whether the form can hold an object or a property of this name: it must be one word, and none that the form itself uses.
bool IsNameForText(std::string_view name);

// How a property's text stands in the file, quoted or not.
std::string EscapeString(std::string_view text);
std::string UnEscapeString(std::string_view text);

}  // namespace Brantex
