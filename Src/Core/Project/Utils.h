#pragma once
#include <string>

#include "Core/Interfaces.h"
#include "Platform/Xml.h"

namespace Brantex {

enum class TProjectFileType { dsl, xml, bxxml };

// What the extension (in lower case, with its point) says of a project file. One that it doesn't know counts as the oldest generation.
TProjectFileVersion GetProjectVersion(const std::string& extension, bool& compressed, TProjectFileType& fileType);

std::string GetProjectFileExtension(const std::string& fileName);  // in lower case, with its point

TXmlDocument LoadProjectXml(std::string_view bytes);  // raises with the line and the character that are wrong

}  // namespace Brantex
