#pragma once
#include <string>

#include "Core/Interfaces.h"

namespace Brantex {

enum class TProjectFileType { dsl, xml, bxxml };

// What the extension (in lower case, with its point) says of a project file. One that it doesn't know counts as the oldest generation.
TProjectFileVersion GetProjectVersion(const std::string& extension, bool& compressed, TProjectFileType& fileType);

std::string GetProjectFileExtension(const std::string& fileName);  // in lower case, with its point

}  // namespace Brantex
