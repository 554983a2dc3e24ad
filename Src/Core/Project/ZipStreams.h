#pragma once
#include <string>
#include <string_view>

#include "Core/Interfaces.h"

// Compressed projects: a ZIP archive with the project's text as its one file. It is encrypted when the project has an edit password, with
// one password for all archives.
namespace Brantex::TMwProjectZipToStream {

void StoreProject(const std::string& fileName, std::string_view data, bool encrypted, unsigned mode);
// The file of the generation's own name, else the first one; empty when the archive is.
std::string ExtractProject(const std::string& fileName, TProjectFileVersion version);

}  // namespace Brantex::TMwProjectZipToStream
