#pragma once
#include <optional>
#include <string>

#include "Core/Interfaces.h"
#include "Platform/Encoding.h"
#include "Platform/Xml.h"

namespace Brantex {

enum class TProjectFileType { dsl, xml, bxxml };

// What the extension (in lower case, with its point) says of a project file. One that it doesn't know counts as the oldest generation.
TProjectFileVersion GetProjectVersion(const std::string& extension, bool& compressed, TProjectFileType& fileType);

std::string GetProjectFileExtension(const std::string& fileName);  // in lower case, with its point

TXmlDocument LoadProjectXml(std::string_view bytes);  // raises with the line and the character that are wrong

// How the text of a project file is kept.
struct TProjectFileForm {
  TEncoding Encoding = TEncoding::UTF16;
  bool HasMark = true;    // a byte-order mark
  bool HasCR = true;      // before each line feed
  bool EndsLine = false;  // the last line, too
  unsigned Mode = 0666;   // of a new file
};
std::optional<TProjectFileForm> FormOfProjectFile(const std::string& fileName);  // none when it is missing, empty or no text

// The line breaks of a project's file, which its new text files get, too: LF for one that was written here, CR LF for one that came from Windows,
// which has them or a byte-order mark, and for one without lines of its own (packed, XML, an older generation).
std::string GetProjectBreaks(const std::string& fileName);

}  // namespace Brantex
