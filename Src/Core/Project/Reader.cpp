#include "Core/Project/Reader.h"

#include "Core/Project/LegacyReader.h"
#include "Core/Project/ZipStreams.h"
#include "Core/Serialization/DSL.h"
#include "Core/Serialization/XMLForm.h"
#include "Core/Utils/Path.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

struct TDSLProjectReader : IProjectReader {
  using IProjectReader::IProjectReader;
  PProject LoadFromStream(std::string_view bytes) override { return TDSLReader::LoadFromStream(bytes); }
};

struct TXMLProjectReader : IProjectReader {
  using IProjectReader::IProjectReader;
  PProject LoadFromStream(std::string_view bytes) override { return TXMLReader::ReadProject(LoadProjectXml(bytes), bytes); }
};

struct TZipProjectReader : IProjectReader {
  explicit TZipProjectReader(std::unique_ptr<IProjectReader> reader)
      : IProjectReader(reader->GetProjectVersion()), FReader(std::move(reader)) {}
  PProject LoadFromFile(const std::string& fileName) override {
    return LoadFromStream(TMwProjectZipToStream::ExtractProject(fileName, FVersion));
  }
  PProject LoadFromStream(std::string_view bytes) override { return FReader->LoadFromStream(bytes); }
  std::unique_ptr<IProjectReader> FReader;
};

}  // namespace

PProject IProjectReader::LoadFromFile(const std::string& fileName) { return LoadFromStream(ReadFile(TPathUtils::Native(fileName))); }

std::unique_ptr<IProjectReader> TProjectReaderFactory::CreateReader(const std::string& fileName) {
  std::string extension = GetProjectFileExtension(fileName);
  bool compressed;
  TProjectFileType type;
  TProjectFileVersion version = GetProjectVersion(extension, compressed, type);
  std::unique_ptr<IProjectReader> reader;
  if (version < TProjectFileVersion::cv5) reader = std::make_unique<TBxXMLProjectReader>(version);
  else if (extension == ".cvp5" || extension == ".cvz5") reader = std::make_unique<TDSLProjectReader>(version);
  else if (type == TProjectFileType::xml) reader = std::make_unique<TXMLProjectReader>(version);
  else throw Exception("Invalid project file format");
  return compressed ? std::make_unique<TZipProjectReader>(std::move(reader)) : std::move(reader);
}

}  // namespace Brantex
