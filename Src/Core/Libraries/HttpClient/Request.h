#pragma once
#include <istream>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Libraries/HttpClient/Utils.h"
#include "Core/Libraries/URI.h"
#include "Platform/Encoding.h"
#include "Platform/Strings.h"

namespace Brantex {

// What a client is to send. It is made by THttpClient::CreateRequest and can be sent again. Each With and Will returns the request, so that
// calls chain. Names are known without case; an empty value removes what it is given for.
class TRequest : public std::enable_shared_from_this<TRequest> {
 public:
  using TReference = std::shared_ptr<TRequest>;

  explicit TRequest(IUri uri);  // the parameters begin as those of the URI's query

  THttpMethod HttpMethod = THttpMethod::GET;
  bool FollowRedirects = true;
  bool AllowHttpDowngrade = false;  // redirects may lead from https to http
  std::string SaveAsFile;           // where the answer's body goes; empty: it is kept in memory
  // In milliseconds; 0 is without limit. The response timeout bounds the whole of a send, which leaves nothing for the send timeout to do.
  int ConnectionTimeout = 0, SendTimeout = 0, ResponseTimeout = 0;

  TStrings& GetHeaders() { return FHeaders; }
  TStrings& GetParameters() { return FParameters; }
  TStrings& GetUrlSegments() { return FUrlSegments; }  // values for "{name}" in the path of a GET
  std::string GetResource() const { return FURI->GetAbsolutePath(); }
  void SetResource(std::string_view value) { FURI->SetPath(value); }

  TReference WithHeader(std::string_view name, std::string_view value);
  TReference WithAccept(std::string_view value) { return WithHeader("Accept", value); }
  TReference WithAcceptCharSet(std::string_view value) { return WithHeader("Accept-Charset", value); }
  TReference WithAcceptEncoding(std::string_view value) { return WithHeader("Accept-Encoding", value); }
  TReference WithAcceptLanguage(std::string_view value) { return WithHeader("Accept-Language", value); }
  TReference WithContentType(std::string_view value, std::string_view charSet = {});
  // Parameters travel in the URL for a GET and beside a body of its own, else as the body.
  TReference WithParameter(std::string_view name, std::string_view value);
  TReference AddUrlSegment(std::string_view name, std::string_view value);
  TReference WithFile(const std::string& filePath, std::string_view fieldName = {}, std::string_view contentType = {});
  TReference ForceFormData(bool value);  // a multipart body even without files
  TReference WithBody(std::string_view text, TEncoding encoding = TEncoding::UTF8);
  TReference WithBody(std::istream& bytes, std::optional<TEncoding> encoding = {});  // read at once; without encoding no charset is named
  TReference WillSaveAsFile(const std::string& fileName);
  TReference WillFollowRedirects();
  TReference WillNotFollowRedirects();

  // The body, which is built once; empty for a GET. Building it sets the content type.
  const std::string& GetBody();
  int64_t GetContentLength() { return int64_t(GetBody().size()); }
  std::string GetCharSet() const;  // of a text body, else empty
  std::string GetTarget() const;   // path and query as the server gets them

 private:
  TReference SetBody(std::string bytes, std::optional<TEncoding> encoding);
  std::string EncodedParameters() const;
  std::string Query() const;
  void BuildBody();

  struct TFile {
    std::string FieldName, Path, ContentType;
  };
  enum TBody { None, Own, Built };

  IUri FURI;
  TStrings FHeaders, FParameters, FUrlSegments;
  TStrings FSetParameters;  // beside those of the address, which stay as they are written
  std::vector<TFile> FFiles;
  bool FForceFormData = false;
  TBody FBody = None;
  std::string FContent;
  std::optional<TEncoding> FEncoding;
};

using IHttpRequest = TRequest::TReference;

}  // namespace Brantex
