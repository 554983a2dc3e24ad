#include "Core/Serialization/ProjectFile.h"

#include <fstream>

#include "Core/Utils/Path.h"

namespace Brantex {

TProjectFileVersion GetProjectVersion(const std::string& extension, bool& compressed, TProjectFileType& fileType) {
  fileType = TProjectFileType::dsl;
  compressed = extension == ".cvpz" || extension.substr(0, 4).ends_with('z');
  char digit = extension.size() > 4 ? extension[4] : '0';
  if (digit < '1' || digit > '9') return TProjectFileVersion::cv1;
  if (digit >= '2' && digit <= '4') return TProjectFileVersion(digit - '0');
  if (extension == ".cvx5") fileType = TProjectFileType::xml;
  return TProjectFileVersion::cv5;
}

std::string GetProjectFileExtension(const std::string& fileName) {
  return Text::Lower(std::filesystem::path(TPathUtils::Native(fileName)).extension().string());
}

TXmlDocument LoadProjectXml(std::string_view bytes) {
  try {
    return TXmlDocument::FromBytes(bytes);
  } catch (const EXmlError& e) {
    throw Exception(e.Reason + "\r\nLine : " + std::to_string(e.Line) + "\r\nChar : " + std::to_string(e.Column));
  }
}

std::optional<TProjectFileForm> FormOfProjectFile(const std::string& fileName) {
  std::string head(65536, '\0');
  std::ifstream file(TPathUtils::Native(fileName), std::ios::binary);
  file.read(head.data(), std::streamsize(head.size()));
  head.resize(size_t(file.gcount()));
  if (head.empty() || head.starts_with("PK")) return {};
  TProjectFileForm form;
  if (head.starts_with(TEncoding::UTF16.Preamble())) std::erase(head, '\0');
  else form.Encoding = TEncoding::UTF8;
  form.HasMark = head.starts_with(form.Encoding.Preamble());
  const size_t end = head.find('\n');
  form.HasCR = end != head.npos && end > 0 && head[end - 1] == '\r';
  file.clear();
  file.seekg(form.Encoding == TEncoding::UTF16 ? -2 : -1, std::ios::end);
  form.EndsLine = file.get() == '\n';
  return form;
}

std::string GetProjectBreaks(const std::string& fileName) {
  const std::optional<TProjectFileForm> form = FormOfProjectFile(fileName);
  if (!form && !TPathUtils::FileExists(TPathUtils::Native(fileName))) return "\n";
  return !form || form->HasMark || form->HasCR || GetProjectFileExtension(fileName) != ".cvp5" ? "\r\n" : "\n";
}

}  // namespace Brantex
