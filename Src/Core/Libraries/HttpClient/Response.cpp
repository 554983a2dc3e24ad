/*
 * Takes in a response piece by piece and hands out its headers, body and file name. WriteBuffer
 * sends the bytes to a file replacement if a file name was given, else to memory. FinalizeContent
 * then decides by the status code whether the file is kept or its bytes become the content in
 * memory, so the status must be known and all bytes written before it runs. Header values are cut
 * into tokens by TakeToken, on which HeaderParameter and TContentDisposition build.
 */
#include "Core/Libraries/HttpClient/Response.h"

#include "Core/Libraries/HttpClient/Utils.h"
#include "Core/Libraries/URI.h"
#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

bool IsSuccess(int statusCode) { return statusCode >= 200 && statusCode < 300; }

// Some servers send the request line back; lines that begin with a method are no headers.
bool BeginsWithMethod(std::string_view line) {
  static const char* const methods[] = {"GET", "POST", "PUT", "PATCH", "DELETE"};
  return std::any_of(std::begin(methods), std::end(methods), [&](const char* method) { return Text::StartsWith(line, method); });
}

// Takes the next token of a header value: up to ";" or white space, except between quotes, which are removed. Servers leave them out around
// names with blanks.
std::string TakeToken(std::string_view& text) {
  // The cast matters: where char is signed, the bytes of UTF-8 letters are negative and would
  // count as blanks.
  auto isBlank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
  text.remove_prefix(size_t(std::find_if_not(text.begin(), text.end(), [&](char c) { return c == ';' || isBlank(c); }) - text.begin()));
  std::string token;
  bool quoted = false, hasValue = false;
  size_t i = 0;
  // A blank ends a token only before its "=", so filename=a b.txt stays whole. Within quotes
  // neither a blank nor ";" ends it; an unclosed quote runs to the end of the text.
  for (; i < text.size() && (quoted || !(text[i] == ';' || (isBlank(text[i]) && !hasValue))); ++i) {
    hasValue |= text[i] == '=';
    // Inside quotes a doubled quote stands for one: the first is kept and i++ skips the second.
    // Any other quote only switches the state.
    if (text[i] != '"') token += text[i];
    else if (quoted && text.substr(i + 1, 1) == "\"") token += text[i++];
    else quoted = !quoted;
  }
  text.remove_prefix(i);
  // An unquoted value also takes in the blanks before the next ";", which are cut off here.
  return std::string(Text::TrimRight(token));
}

}  // namespace

std::string HeaderParameter(std::string_view headerValue, std::string_view name) {
  // Drops the value itself, such as "attachment", so that only parameters are searched. The view
  // is a copy, and the caller's stays at its start.
  TakeToken(headerValue);
  // Each call takes at least one character off a text that isn't empty, so the loop ends.
  while (!headerValue.empty()) {
    const std::string token = TakeToken(headerValue);
    const size_t at = token.find('=');
    if (at != token.npos && Text::Same(std::string_view(token).substr(0, at), name)) return token.substr(at + 1);
  }
  return {};
}

TContentDisposition::TContentDisposition(std::string_view headerValue) {
  FFileName = HeaderParameter(headerValue, "filename");
  const std::string encoded = HeaderParameter(headerValue, "filename*");  // some servers send only this: UTF-8''%C3%BC.txt
  // The plain name wins if both are sent. 7 is the length of UTF-8''. A plus is turned into %2B
  // first, so that it comes out of the decoding as a plus.
  if (FFileName.empty() && Text::StartsWith(encoded, "UTF-8''")) FFileName = UrlDecode(Text::Replace(encoded.substr(7), "+", "%2B"));
  FDisposition = TakeToken(headerValue);
}

THttpResponse::THttpResponse(const std::string& fileName, int64_t maxResponseSize)
    : FFileName(fileName), FMaxResponseSize(maxResponseSize) {
  // Without a file name FFile stays null, which is how the other methods know that the body is
  // kept in memory.
  if (fileName.empty()) return;
  std::filesystem::path path = TPathUtils::Native(fileName);
  if (path.has_parent_path()) ForceDirectories(path.parent_path());
  FFile = std::make_unique<TFileReplacement>(path);
}

std::string THttpResponse::GetErrorMessage() const { return IsSuccess(FStatusCode) ? "" : HttpResultString(FStatusCode); }

std::string THttpResponse::GetFileName() const {
  // The name the body was saved under goes before the one from the server.
  return FFileName.empty() && FContentDisposition ? FContentDisposition->GetFileName() : FFileName;
}

std::string THttpResponse::GetResponse() const { return GetIsStringResponse() ? Text::Repair(FContent) : ""; }

void THttpResponse::SaveTo(const std::string& folder, const std::string& fileName) const {
  // The caller's name wins and is taken as given; the server's goes through FileNameFromServer.
  // With neither, the name is empty and the next line raises before a folder is made.
  std::string name = !fileName.empty() || !FContentDisposition ? fileName : FileNameFromServer(FContentDisposition->GetFileName());
  if (name.empty()) throw EArgumentException("Filename parameter is empty and content-disposition header did not provide a filename");
  std::filesystem::path directory = TPathUtils::Native(folder);
  ForceDirectories(directory);
  ReplaceFile(directory / TPathUtils::Native(name), FContent);
}

void THttpResponse::SetHeaders(std::string_view text) {
  for (const std::string& line : Text::SplitLines(Text::FromBytes(text))) {
    size_t colon = line.find(':');
    if (colon == line.npos || BeginsWithMethod(line)) continue;
    FHeaders.Add(std::string(Text::Trim(line.substr(0, colon))) + "=" + std::string(Text::Trim(line.substr(colon + 1))));
  }
  if (FHeaders.IndexOfName("Content-Disposition") >= 0) FContentDisposition.emplace(FHeaders.GetValue("Content-Disposition"));
}

void THttpResponse::WriteBuffer(std::string_view bytes) {
  // Counted before the check, so the piece that crosses the limit isn't stored. With a limit of
  // 10, pieces of 6 and 4 bytes pass and one more byte raises. A limit of 0 or less is none.
  FTotalBytesReceived += int64_t(bytes.size());
  if (FMaxResponseSize > 0 && FTotalBytesReceived > FMaxResponseSize) {
    throw EHttpClientException("Response size exceeds maximum allowed size", 122);
  }
  if (FFile) FFile->Write(bytes);
  else FContent += bytes;
}

void THttpResponse::FinalizeContent() {
  if (!FFile) return;
  // Only a document takes the file's place: an error's page is read from memory, as without a file.
  const bool isDocument = IsSuccess(FStatusCode) && (FTotalBytesReceived > 0 || (FStatusCode == 200 && !TPathUtils::FileExists(FFileName)));
  // An empty 200 makes an empty file only where none exists, and an empty 204 leaves the file
  // alone.
  if (isDocument) {
    FFile->Finish();
  } else {
    // On Linux, opening the descriptor's entry under /proc gives a stream with its own position at
    // the start, whatever has been written through the handle. It has to happen while FFile still
    // holds the descriptor.
    std::ifstream written("/proc/self/fd/" + std::to_string(FFile->Handle()), std::ios::binary);
    FContent.assign(std::istreambuf_iterator<char>(written), {});
    // Nothing was saved under this name, so GetFileName must not report it and turns to the
    // server's.
    FFileName.clear();
  }
  // With FFile gone, a second call returns at once.
  FFile.reset();
}

std::string HttpResultString(int statusCode) {
  static const std::map<int, const char*> texts = {
      {100, "Continue"},
      {101, "Switching Protocols"},
      {200, "OK"},
      {201, "Created"},
      {202, "Accepted"},
      {203, "Non-Authoritative Information"},
      {204, "No Content"},
      {205, "Reset Content"},
      {206, "Partial Content"},
      {300, "Multiple Choices"},
      {301, "Moved Permanently"},
      {302, "Moved Temporarily"},
      {303, "See Other"},
      {304, "Not Modified"},
      {305, "Use Proxy"},
      {400, "Bad Request"},
      {401, "Unauthorized"},
      {402, "Payment Required"},
      {403, "Forbidden"},
      {404, "Not Found"},
      {405, "Method Not Allowed"},
      {406, "Not Acceptable"},
      {407, "Proxy Authentication Required"},
      {408, "Request Time-out"},
      {409, "Conflict"},
      {410, "Gone"},
      {411, "Length Required"},
      {412, "Precondition Failed"},
      {413, "Request Entity Too Large"},
      {414, "Request-URI Too Large"},
      {415, "Unsupported Media Type"},
      {416, "Range Not Satisfiaable"},
      {417, "Expectation Failed"},
      {418, "I'm a teapot"},
      {422, "Unprocessable Entity"},
      {425, "Too Early"},
      {426, "Upgrade Required"},
      {429, "Too Many Requests"},
      {431, "Request Header Fields Too Large"},
      {451, "Unavailable for Legal Reasons"},
      {500, "Internal Server Error"},
      {501, "Not Implemented"},
      {502, "Bad Gateway"},
      {503, "Service Unavailable"},
      {504, "Gateway Time-out"},
      {505, "HTTP Version not supported"},
      {506, "Variant Also Negotiates"},
      {507, "Insuffcient Storage"},
      {508, "Loop Detected"},
      {510, "Not Extended"},
      {511, "Network Authentication Required"},
  };
  // Looked up with find, as the map is const and a code outside the table must get the general
  // text.
  auto found = texts.find(statusCode);
  return found == texts.end() ? "Unknown error." : found->second;
}

}  // namespace Brantex
