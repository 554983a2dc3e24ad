#include "Core/Project/Utils.h"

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

}  // namespace Brantex
