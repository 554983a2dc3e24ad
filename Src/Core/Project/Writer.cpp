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

const char* NameOf(const TEncoding& encoding) { return encoding == TEncoding::UTF16 ? "UTF-16" : "UTF-8"; }

void SaveText(const std::string& text, const std::string& fileName, const TProjectFileForm& form) {
  SaveFile(TPathUtils::Native(fileName), std::string(form.HasMark ? form.Encoding.Preamble() : "") + form.Encoding.Encode(text), form.Mode);
}

struct TDSLProjectWriter : IProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TProjectFileForm& form) override {
    std::string text = TDSLWriter::WriteText(project);
    if (form.EndsLine) text += "\r\n";
    if (!form.HasCR) std::erase(text, '\r');
    SaveText(text, fileName, form);
  }
  std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool) override {
    return TDSLWriter::WriteToStream(project, encoding);
  }
};

struct TXMLProjectWriter : IProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TProjectFileForm& form) override {
    std::string bytes = WriteToStream(project, form.Encoding, true);
    if (form.Encoding == TEncoding::UTF8) bytes = WithBreaks(bytes, form.HasCR ? "\r\n" : "\n");  // texts of several lines bring their own
    if (form.Encoding == TEncoding::UTF8 && form.HasMark) bytes.insert(0, form.Encoding.Preamble());
    SaveFile(TPathUtils::Native(fileName), bytes, form.Mode);
  }
  std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool prettyFormat) override {
    return TXMLWriter::WriteProject(project).ToBytes(prettyFormat, NameOf(encoding));
  }
};

struct TBxXMLProjectWriter : IProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TProjectFileForm& form) override {
    SaveFile(TPathUtils::Native(fileName), WriteToStream(project, form.Encoding, true), 0600);  // secrets stand in it as they are
  }
  std::string WriteToStream(const PProject& project, const TEncoding& encoding, bool prettyFormat) override {
    TBxXMLWriter writer;
    writer.WriteObject(project->AsSerializable());
    return writer.GetDocument().ToBytes(prettyFormat, NameOf(encoding));
  }
};

struct TCompressedProjectWriter : TDSLProjectWriter {
  void WriteToFile(const PProject& project, const std::string& fileName, const TProjectFileForm& form) override {
    TMwProjectZipToStream::StoreProject(fileName, WriteToStream(project, form.Encoding, false), !project->GetEditPassword().empty(),
                                        form.Mode);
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

std::string ProjectFileToWrite(const std::string& fileName) {
  const std::string extension = GetProjectFileExtension(fileName);
  bool compressed;
  TProjectFileType type;
  if (GetProjectVersion(extension, compressed, type) >= cCurrentProjectFileVersion || extension == ".bxxml") return fileName;
  return WithExtension(fileName, compressed ? ".cvz5" : ".cvp5");
}

std::string SaveProjectFile(const PProject& project, const std::string& fileName, const TProjectFileForm& ofNewFile,
                            const std::string& text) {
  const std::string target = ProjectFileToWrite(fileName);
  TFileMutex mutex(target);
  TProjectFileForm form = FormOfProjectFile(target).value_or(ofNewFile);
  std::error_code none;  // without a file it came from, anybody may read it
  const auto rights = std::filesystem::status(TPathUtils::Native(project->GetFileName()), none).permissions();
  form.Mode = (unsigned(rights) & 0666) | 0600;  // passwords can be read out of a copy, too
  if (text.empty()) TProjectWriterFactory::CreateWriter(target)->WriteToFile(project, target, form);
  else SaveText(form.HasCR ? WithBreaks(text, "\r\n") : text, target, form);
  return target;
}

}  // namespace Brantex
