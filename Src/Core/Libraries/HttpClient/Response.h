#pragma once
#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>

#include "Platform/Files.h"
#include "Platform/Strings.h"

namespace Brantex {

// What follows a header's value: that of "charset" in "text/html; charset=utf-8". Empty when it isn't there.
std::string HeaderParameter(std::string_view headerValue, std::string_view name);

// How a server wants its answer to be kept: "attachment; filename=report.pdf".
class TContentDisposition {
 public:
  explicit TContentDisposition(std::string_view headerValue);
  const std::string& GetDispositionType() const { return FDisposition; }
  const std::string& GetFileName() const { return FFileName; }  // as the server wrote it, perhaps with folders

 private:
  std::string FDisposition, FFileName;
};

// The answer to a request. The body is kept in memory, or goes to a file that is replaced once all of it has come.
class THttpResponse {
 public:
  explicit THttpResponse(const std::string& fileName = {}, int64_t maxResponseSize = 0);  // raises EFCreateError

  int GetStatusCode() const { return FStatusCode; }
  std::string GetErrorMessage() const;                     // the status in words; empty for a success
  const TStrings& GetHeaders() const { return FHeaders; }  // "name=value", one for each line of the answer
  std::string GetContentType() const { return FHeaders.GetValue("Content-Type"); }
  const std::optional<TContentDisposition>& GetContentDisposition() const { return FContentDisposition; }
  bool GetIsStringResponse() const { return !FContentDisposition || FContentDisposition->GetFileName().empty(); }
  std::string GetFileName() const;  // the file that was written, else the name that the server gives

  // The body. All are empty when it went to a file; the text also when the server sent it as a file.
  std::string GetResponse() const;
  std::istringstream GetResponseStream() const { return std::istringstream(FContent); }
  int64_t GetContentLength() const { return int64_t(FContent.size()); }

  // Writes the body into a folder, under the server's name for it when none is given. Raises EArgumentException when there is no name.
  void SaveTo(const std::string& folder, const std::string& fileName = {}) const;

  // For who receives the answer.
  void SetStatusCode(int value) { FStatusCode = value; }
  void SetHeaders(std::string_view text);
  void WriteBuffer(std::string_view bytes);  // raises EHttpClientException beyond the greatest size
  void FinalizeContent();

 private:
  TStrings FHeaders;
  std::optional<TContentDisposition> FContentDisposition;
  std::string FContent, FFileName;
  std::unique_ptr<TFileReplacement> FFile;
  int FStatusCode = 0;
  int64_t FMaxResponseSize, FTotalBytesReceived = 0;
};

using IHttpResponse = std::shared_ptr<THttpResponse>;

std::string HttpResultString(int statusCode);

}  // namespace Brantex
