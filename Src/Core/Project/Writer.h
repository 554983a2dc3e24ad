#pragma once
#include "Core/Project/Utils.h"
#include "Platform/Encoding.h"

namespace Brantex {

// How the text of a project file is kept.
struct TProjectFileForm {
  TEncoding Encoding = TEncoding::UTF16;
  bool HasMark = true;    // a byte-order mark
  bool HasCR = true;      // before each line feed
  bool EndsLine = false;  // the last line, too
  unsigned Mode = 0666;   // of a new file
};
std::optional<TProjectFileForm> FormOfProjectFile(const std::string& fileName);  // none when it is missing, empty or no text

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

// The line breaks of a project's file, which its new text files get, too: LF for one that was written here, CR LF for one that came from Windows,
// which has them or a byte-order mark, and for one without lines of its own (packed, XML, an older generation).
std::string GetProjectBreaks(const std::string& fileName);

}  // namespace Brantex
