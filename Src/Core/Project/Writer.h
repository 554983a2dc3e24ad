#pragma once
#include "Core/Serialization/ProjectFile.h"

namespace Brantex {

// Writes project files of one form. Every failure raises and leaves an existing file as it was.
class IProjectWriter {
 public:
  virtual ~IProjectWriter() = default;
  virtual void WriteToFile(const PProject& project, const std::string& fileName, const TProjectFileForm& form) = 0;
  virtual std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool prettyFormat) = 0;  // never compressed
};

namespace TProjectWriterFactory {
std::unique_ptr<IProjectWriter> CreateWriter(const std::string& fileName);  // by the extension; the text form for any other
}

// The file that a save under this name writes: a name that the readers take for a file of an older generation gets the extension of the current
// one, and the older file stays.
std::string ProjectFileToWrite(const std::string& fileName);

// Saves a project under a name, as whoever opened it and actions do: alone with the file, whose encoding and line ends stay. Answers the name of the
// file that holds the project. `text`, unless it is empty, is what the text form is to hold, in plain line feeds.
std::string SaveProjectFile(const PProject& project, const std::string& fileName, const TProjectFileForm& ofNewFile = {},
                            const std::string& text = {});

}  // namespace Brantex
