/*
 * Builds a multipart/form-data body by appending to one string. Each part opens with the boundary
 * line and its disposition from BeginPart; the caller then adds the blank line, the content and a
 * line break. Generate closes the body, so it comes after the last part and is called once.
 */
#include "Core/Libraries/HttpClient/MultipartFormData.h"

#include "Core/Libraries/HttpClient/MimeTypes.h"
#include "Core/Libraries/URI.h"
#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Guid.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// A name can hold what would end the quotes or the line around it.
std::string Quoted(std::string_view name) {
  return "\"" + Text::Replace(Text::Replace(Text::Replace(name, "\"", "%22"), "\r", "%0D"), "\n", "%0A") + "\"";
}

std::string RandomBoundary() {
  std::string digits = NewGUIDString();
  std::erase_if(digits, [](char c) { return c == '{' || c == '-' || c == '}'; });
  // A GUID without braces and hyphens leaves 32 digits, so the boundary has 11 + 32 + 11 = 54
  // characters, within the 70 that multipart allows.
  std::string dashes(11, '-');
  return dashes + digits + dashes;
}

}  // namespace

TMultipartFormData::TMultipartFormData() : FBoundary(RandomBoundary()) {}

// Ends after the disposition line, not after the headers, so that AddStream can still add a
// Content-Type.
void TMultipartFormData::BeginPart(std::string_view name, std::string_view fileName) {
  FData += "--" + FBoundary + "\r\nContent-Disposition: form-data; name=" + Quoted(name);
  if (!fileName.empty()) FData += "; filename=" + Quoted(fileName);
  FData += "\r\n";
}

void TMultipartFormData::AddField(std::string_view name, std::string_view value) {
  BeginPart(name, {});
  FData.append("\r\n").append(value).append("\r\n");
}

void TMultipartFormData::AddStream(std::string_view fieldName, std::string_view content, std::string_view contentType,
                                   std::string_view fileName) {
  BeginPart(fieldName, fileName);
  FData += "Content-Type: " + (contentType.empty() ? MimeTypeOf(fileName) : std::string(contentType)) + "\r\n\r\n";
  FData.append(content).append("\r\n");
}

void TMultipartFormData::AddFile(std::string_view fieldName, const std::string& filePath, std::string_view contentType) {
  std::filesystem::path path = TPathUtils::Native(filePath);
  // Checked before anything is appended, so a missing file leaves the form as it was.
  if (!std::filesystem::exists(path)) throw EArgumentException("File not found: " + filePath);
  AddStream(fieldName, ReadFile(path), contentType, path.filename().string());
}

std::string TMultipartFormData::Generate() {
  FData += "--" + FBoundary + "--\r\n";
  return std::move(FData);
}

}  // namespace Brantex
