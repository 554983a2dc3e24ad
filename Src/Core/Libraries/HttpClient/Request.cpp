/*
 * Collects what a request consists of and works out its target and body on demand. FParameters
 * holds the address's parameters and those set later, and feeds a built body; FSetParameters holds
 * only the later ones, which Query puts behind the address's own text. The HTTP method and FBody
 * decide which way is taken, so the method has to be set before GetBody or GetTarget is asked.
 */
#include "Core/Libraries/HttpClient/Request.h"

#include <iterator>

#include "Core/Libraries/HttpClient/MultipartFormData.h"
#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex {

TRequest::TRequest(IUri uri) : FURI(std::move(uri)) {
  // Reads FURI because uri has been moved from by now. Names and values are kept decoded here and
  // encoded again when a body is built.
  for (const TQueryParam& param : FURI->GetQueryParams()) FParameters.SetValue(UrlDecode(param.Name), UrlDecode(param.Value));
}

IHttpRequest TRequest::WithHeader(std::string_view name, std::string_view value) {
  FHeaders.SetValue(name, value);
  return shared_from_this();
}

IHttpRequest TRequest::WithContentType(std::string_view value, std::string_view charSet) {
  return WithHeader("Content-Type", std::string(value) + (charSet.empty() ? "" : "; charset=") + std::string(charSet));
}

IHttpRequest TRequest::WithParameter(std::string_view name, std::string_view value) {
  FParameters.SetValue(name, value);
  FSetParameters.SetValue(name, value);
  return shared_from_this();
}

IHttpRequest TRequest::AddUrlSegment(std::string_view name, std::string_view value) {
  FUrlSegments.SetValue(name, value);
  return shared_from_this();
}

IHttpRequest TRequest::WithFile(const std::string& filePath, std::string_view fieldName, std::string_view contentType) {
  // Only the path is kept. The file is read when the body is built, so it must still exist then.
  FFiles.push_back({fieldName.empty() ? FileNameOnly(filePath) : std::string(fieldName), filePath, std::string(contentType)});
  return shared_from_this();
}

IHttpRequest TRequest::ForceFormData(bool value) {
  FForceFormData = value;
  return shared_from_this();
}

IHttpRequest TRequest::SetBody(std::string bytes, std::optional<TEncoding> encoding) {
  FContent = std::move(bytes);
  FEncoding = encoding;
  // Own keeps GetBody from building over these bytes, and makes GetTarget put the parameters in
  // the URL.
  FBody = Own;
  return shared_from_this();
}

IHttpRequest TRequest::WithBody(std::string_view text, TEncoding encoding) { return SetBody(encoding.Encode(text), encoding); }

IHttpRequest TRequest::WithBody(std::istream& bytes, std::optional<TEncoding> encoding) {
  // Reads from the start, however far the caller has already read.
  bytes.seekg(0);
  return SetBody(std::string(std::istreambuf_iterator<char>(bytes), {}), encoding);
}

IHttpRequest TRequest::WillSaveAsFile(const std::string& fileName) {
  SaveAsFile = fileName;
  return shared_from_this();
}

IHttpRequest TRequest::WillFollowRedirects() {
  FollowRedirects = true;
  return shared_from_this();
}

IHttpRequest TRequest::WillNotFollowRedirects() {
  FollowRedirects = false;
  return shared_from_this();
}

const std::string& TRequest::GetBody() {
  static const std::string none;
  if (HttpMethod == THttpMethod::GET) return none;
  // Once built, the body stays: parameters and files added later don't reach it. Only SetBody
  // replaces it.
  if (FBody == None) BuildBody();
  return FContent;
}

void TRequest::BuildBody() {
  if (!FFiles.empty() || FForceFormData) {
    TMultipartFormData form;
    for (int i = 0; i < FParameters.Count(); ++i) form.AddField(FParameters.GetName(i), FParameters.GetValueFromIndex(i));
    // AddFile raises for a missing file before any member is changed, so FBody stays None and the
    // next GetBody tries again.
    for (const TFile& file : FFiles) form.AddFile(file.FieldName, file.Path, file.ContentType);
    // The header has to name the very boundary that this form writes between its parts, so it
    // replaces a content type set before.
    WithContentType(form.GetContentType());
    FContent = form.Generate();
  } else if (!FParameters.Empty()) {
    FEncoding = TEncoding::UTF8;
    WithContentType("application/x-www-form-urlencoded");
    FContent = EncodedParameters();
  } else {
    // FBody stays None, so parameters or files that are added later can still make a body.
    return;
  }
  FBody = Built;
}

static std::string Encoded(const TStrings& parameters) {
  std::string out;
  for (int i = 0; i < parameters.Count(); ++i) {
    out += (i ? "&" : "") + UrlEncode(parameters.GetName(i)) + "=" + UrlEncode(parameters.GetValueFromIndex(i));
  }
  return out;
}

std::string TRequest::EncodedParameters() const { return Encoded(FParameters); }

// That of the address as it is written, but for what was set since, and then this.
std::string TRequest::Query() const {
  std::vector<std::string> parts;
  for (const std::string& part :
       Text::Split(std::string_view(FURI->GetQueryString()).substr(FURI->GetQueryString().starts_with('?')), '&')) {
    // Parts are compared by decoded name but kept as written. With "?a=1&c=2" and a set to 5,
    // "a=1" is dropped and the result is "c=2&a=5". A part without "=" is a name as a whole.
    if (!part.empty() && FSetParameters.IndexOfName(UrlDecode(part.substr(0, part.find('=')))) < 0) parts.push_back(part);
  }
  if (!FSetParameters.Empty()) parts.push_back(Encoded(FSetParameters));
  return Text::Join(parts, "&");
}

// It stands for a part of the path, and must not lead out of it or begin a query.
static std::string SegmentValue(const std::string& value) {
  // Whole parts are compared, so "../x" raises while "a..b" passes.
  for (const std::string& part : Text::Split(value, '/')) {
    if (part == "..") throw EArgumentException("A segment of the address may not lead upwards: " + value);
  }
  return Text::Replace(value, "?", "%3F");
}

std::string TRequest::GetCharSet() const {
  if (!FEncoding) return {};
  switch (FEncoding->CodePage) {
    case TEncoding::ASCII.CodePage: return "us-ascii";
    case TEncoding::UTF8.CodePage: return "utf-8";
    case TEncoding::UTF16.CodePage: return "utf-16le";
    case TEncoding::UTF16BE.CodePage: return "utf-16be";
    // The code page's number completes the name: 1252 gives "windows-1252".
    default: return "windows-" + std::to_string(FEncoding->CodePage);
  }
}

std::string TRequest::GetTarget() const {
  std::string target = GetResource();
  if (HttpMethod == THttpMethod::GET) {
    for (int i = 0; i < FUrlSegments.Count(); ++i) {
      target = Text::ReplaceNoCase(target, "{" + FUrlSegments.GetName(i) + "}", SegmentValue(FUrlSegments.GetValueFromIndex(i)));
    }
  }
  // A built body already carries the parameters, so they are left out of the URL then.
  bool inUrl = HttpMethod == THttpMethod::GET || FBody == Own;
  const std::string query = inUrl ? Query() : "";
  return query.empty() ? target : target + "?" + query;
}

}  // namespace Brantex
