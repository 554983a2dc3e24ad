#pragma once
#include "Core/Project/Utils.h"
#include "Platform/Encoding.h"

namespace Brantex {

// Writes project files of one form. Every failure raises and leaves an existing file as it was.
class IProjectWriter {
 public:
  virtual ~IProjectWriter() = default;
  virtual void WriteToFile(const PProject& project, const std::string& fileName, const TEncoding& encoding) = 0;
  virtual std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool prettyFormat) = 0;  // never compressed
};

namespace TProjectWriterFactory {
std::unique_ptr<IProjectWriter> CreateWriter(const std::string& fileName);  // by the extension; the text form for any other
}

// Saves a project under a name, as whoever opened it and actions do: alone with the file, in the default encoding. A name that the readers
// take for a file of an older generation gets the extension of the current one, and the older file stays. Answers the name of the file that
// holds the project.
std::string SaveProjectFile(const PProject& project, const std::string& fileName);

// The line breaks of a project's file, which its new text files get, too: LF for one that was written here, CR LF for one that came from Windows,
// which has them or a byte-order mark, and for one without lines of its own (packed, XML, an older generation).
std::string GetProjectBreaks(const std::string& fileName);

}  // namespace Brantex
