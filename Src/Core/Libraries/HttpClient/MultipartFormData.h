#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Writes the fields and files of a form as one body.
class TMultipartFormData {
 public:
  TMultipartFormData();
  std::string GetContentType() const { return "multipart/form-data; boundary=" + FBoundary; }
  const std::string& GetBoundary() const { return FBoundary; }

  void AddField(std::string_view name, std::string_view value);
  // Without a content type the one that is usual for the file's extension is taken. Raises EArgumentException when there is no such file.
  void AddFile(std::string_view fieldName, const std::string& filePath, std::string_view contentType = {});
  void AddStream(std::string_view fieldName, std::string_view content, std::string_view contentType, std::string_view fileName);
  std::string Generate();  // ends the body and hands it over

 private:
  void BeginPart(std::string_view name, std::string_view fileName);
  std::string FBoundary, FData;
};

}  // namespace Brantex
