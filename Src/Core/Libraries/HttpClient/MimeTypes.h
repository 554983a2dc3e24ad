#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

namespace Brantex {

// The media types that are usual for the extensions of files.
class TMimeTypes {
 public:
  explicit TMimeTypes(const std::string& systemFile);  // knows them better where it exists
  std::string Of(std::string_view fileName) const;

 private:
  void Add(std::istream&& lines);
  std::unordered_map<std::string, std::string> FTypes;  // by extension
};

// By the types of this machine: "text/plain" for "a.txt", "application/octet-stream" for what isn't known.
std::string MimeTypeOf(std::string_view fileName);

}  // namespace Brantex
