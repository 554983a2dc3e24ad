#include "Core/Project/Writer.h"

#include <fstream>

#include "Core/Project/ZipStreams.h"
#include "Core/Serialization/BxXML.h"
#include "Core/Serialization/DSL.h"
#include "Core/Serialization/XMLForm.h"
#include "Core/Utils/FileMutex.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/TextFile.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

std::string WithExtension(const std::string& fileName, const char* extension) {
  return std::filesystem::path(TPathUtils::Native(fileName)).replace_extension(extension).string();
}

bool HasFileMark(const std::string& path) {
  char mark[3] = {};
  std::ifstream file(path, std::ios::binary);
  return file.read(mark, 3) && std::string_view(mark, 3) == TEncoding::UTF8.Preamble();
}

struct TDSLProjectWriter : IProjectWriter {
  // In UTF-8 only a file that has a byte-order mark keeps one. It keeps its line breaks, and a copy gets those of its original.
  void WriteToFile(const PProject& project, const std::string& fileName, const TEncoding& encoding) override {
    const std::string path = TPathUtils::Native(fileName);
    std::string bytes = WriteToStream(project, encoding, false);
    if (encoding == TEncoding::UTF8 && !HasFileMark(path)) bytes.erase(0, encoding.Preamble().size());
    const std::string original = TPathUtils::FileExists(path) ? path : project->GetFileName();
    if (encoding == TEncoding::UTF8 && GetProjectBreaks(original) == "\n") bytes = Text::Replace(bytes, "\r\n", "\n");
    SaveFile(path, bytes);
  }
  std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool) override {
    return TDSLWriter::WriteToStream(project, encoding);
  }
};

struct TXMLProjectWriter : IProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TEncoding& encoding) override {
    SaveFile(TPathUtils::Native(fileName), WriteToStream(project, encoding, true));
  }
  std::string WriteToStream(const PProject& project, const TEncoding&, bool prettyFormat) override {
    return TXMLWriter::WriteProject(project).ToBytes(prettyFormat, FileEncoding);
  }
};

struct TBxXMLProjectWriter : IProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TEncoding& encoding) override {
    SaveFile(TPathUtils::Native(fileName), WriteToStream(project, encoding, true), 0600);  // secrets stand in it as they are
  }
  std::string WriteToStream(const PProject& project, const TEncoding&, bool prettyFormat) override {
    TBxXMLWriter writer;
    writer.WriteObject(project->AsSerializable());
    return writer.GetDocument().ToBytes(prettyFormat, FileEncoding);
  }
};

struct TCompressedProjectWriter : TDSLProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TEncoding& encoding) override {
    TMwProjectZipToStream::StoreProject(fileName, WriteToStream(project, encoding, false), !project->GetEditPassword().empty());
  }
};

}  // namespace

std::unique_ptr<IProjectWriter> TProjectWriterFactory::CreateWriter(const std::string& fileName) {
  std::string extension = GetProjectFileExtension(fileName);
  if (extension == ".cvz5") return std::make_unique<TCompressedProjectWriter>();
  if (extension == ".cvx5") return std::make_unique<TXMLProjectWriter>();
  if (extension == ".bxxml") return std::make_unique<TBxXMLProjectWriter>();
  return std::make_unique<TDSLProjectWriter>();
}

std::string GetProjectBreaks(const std::string& fileName) {
  const std::string path = TPathUtils::Native(fileName);
  if (!TPathUtils::FileExists(path)) return "\n";
  return GetProjectFileExtension(path) != ".cvp5" || HasFileMark(path) || TTextFile::BreakOf(path) == "\r\n" ? "\r\n" : "\n";
}

std::string SaveProjectFile(const PProject& project, const std::string& fileName) {
  std::string target = fileName, extension = GetProjectFileExtension(fileName);
  bool compressed;
  TProjectFileType type;
  if (GetProjectVersion(extension, compressed, type) < cCurrentProjectFileVersion && extension != ".bxxml") {
    target = WithExtension(fileName, compressed ? ".cvz5" : ".cvp5");
  }
  TFileMutex mutex(target);
  TProjectWriterFactory::CreateWriter(target)->WriteToFile(project, target, GetDefaultFileEncoding());
  return target;
}

}  // namespace Brantex
