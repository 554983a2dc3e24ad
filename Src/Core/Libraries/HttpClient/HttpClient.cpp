/*
 * Turns a request into one call of the session, and what comes of it into a response or an
 * EHttpClientException. Send takes the busy flag, CallFor joins the client's settings with those
 * of the request, and the body flows through a callback into the response, which is finalized only
 * after a transfer without error. The server is always that of the client's URI; a request adds
 * its target alone.
 */
#include "Core/Libraries/HttpClient/HttpClient.h"

#include "Core/Utils/Masks.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr int kUsualTimeout = 60000;

[[noreturn]] void Fail(std::string_view prefix, int code) { throw EHttpClientException(ClientErrorToString(prefix, code), code); }
[[noreturn]] void Fail(std::string_view prefix, THttpFailure failure) { Fail(prefix, int(failure)); }

bool IsHex(std::string_view text) { return text.size() == 2 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos; }

// Escapes only what a URL can't hold: what is escaped already must not be escaped again.
std::string EscapeTarget(std::string_view target) {
  static const char digits[] = "0123456789ABCDEF";
  std::string out;
  for (size_t i = 0; i < target.size(); ++i) {
    // Unsigned, so that a UTF-8 byte such as 0xC3 gives the digit indexes 12 and 3, hence "%C3",
    // and not a negative index.
    unsigned char c = static_cast<unsigned char>(target[i]);
    // "%7e" stays as it is, while "%zz" becomes "%25zz". For a "%" at the very end i + 1 equals
    // the size, where substr still gives an empty view instead of throwing, and IsHex turns that
    // down.
    bool plain = c > ' ' && c < 0x7F && !std::strchr("\"<>\\^{}|`#", c) && (c != '%' || IsHex(target.substr(i + 1, 2)));
    if (plain) out += char(c);
    else out.append({'%', digits[c >> 4], digits[c & 15]});
  }
  return out;
}

std::vector<std::string> HeaderLines(TRequest& request) {
  std::vector<std::string> lines;
  const TStrings& headers = request.GetHeaders();
  for (int i = 0; i < headers.Count(); ++i) {
    std::string line = headers.GetName(i) + ": " + headers.GetValueFromIndex(i);
    // A charset written into the header's own value wins over the one the request holds.
    bool takesCharSet = headers.GetName(i) == "Content-Type" && !request.GetCharSet().empty() && !Text::ContainsNoCase(line, "charset=");
    lines.push_back(takesCharSet ? line + "; charset=" + request.GetCharSet() : line);
  }
  for (const char* name : {"Cache-Control", "Pragma"}) {  // the server's answer, not one that a proxy remembers
    if (headers.IndexOfName(name) < 0) lines.push_back(std::string(name) + ": no-cache");
  }
  return lines;
}

bool Bypasses(std::string_view list, const std::string& host) {
  // "<local>; 127.*" turns into "<local>;;127.*"; an empty item matches no host.
  for (const std::string& item : Text::Split(Text::Replace(list, " ", ";"), ';')) {
    if (Text::Same(item, "<local>") ? host.find('.') == host.npos : !item.empty() && TWildcard(item).Matches(host)) return true;
  }
  return false;
}

}  // namespace

IHttpRequest THttpClient::CreateRequest(std::string_view resource) {
  if (resource.empty()) return CreateRequest(FUri);
  std::string text = GetBaseUri();
  // With a client URI whose path is "/v1", "?a=b" asks for "/v1?a=b", but "x" asks for "/x".
  if (resource.starts_with('?')) text += FUri->GetAbsolutePath();
  else if (!resource.starts_with('/')) text += "/";
  std::string error;
  IUri uri = TUriFactory::TryParseWithError(text + std::string(resource), error);
  if (!uri) throw EArgumentException("Invalid Uri : " + error);
  return CreateRequest(uri);
}

IHttpRequest THttpClient::CreateRequest(const IUri& uri) {
  auto request = std::make_shared<TRequest>(uri);
  // Copied once, so changing the client's timeouts later leaves this request as it is.
  request->ConnectionTimeout = ConnectionTimeout;
  request->SendTimeout = SendTimeout;
  request->ResponseTimeout = ResponseTimeout;
  return request;
}

IHttpResponse THttpClient::Send(THttpMethod method, const IHttpRequest& request, const TToken& token) {
  request->HttpMethod = method;
  return Send(request, token);
}

IHttpResponse THttpClient::Send(const IHttpRequest& request, const TToken& token) {
  // Testing and setting are one step, so two threads can't both pass. The throw comes before the
  // guard below exists, and so a refused caller doesn't clear the flag of the request that is
  // running.
  if (FBusy.exchange(true)) throw Exception("A request is in progress.. winhttp is not reentrant!");
  TFinally done([&] { FBusy = false; });
  THttpCall call = CallFor(*request);
  if (token) call.CancelHandle = token->GetHandle();
  auto response = std::make_shared<THttpResponse>(request->SaveAsFile, MaxResponseSize);
  auto receive = [&](std::string_view bytes) {
    try {
      response->WriteBuffer(bytes);
    } catch (const Exception&) {
      // A body beyond MaxResponseSize ends here, as code 1.
      Fail("", 1);
    }
  };
  // The transfer counts whole milliseconds, so its end may come a little early.
  auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(call.Timeout - 5);
  try {
    THttpAnswer answer = FSession.Send(call, receive);
    response->SetStatusCode(answer.Status);
    response->SetHeaders(answer.Headers);
  } catch (const EHttpError& e) {
    if (e.Failure == THttpFailure::Cancelled) throw EHttpClientException("Request cancelled", int(e.Failure));
    // With a ResponseTimeout of 100, a timeout after 97 ms counts as late, since the end was set
    // at 95. One from a short ConnectionTimeout comes well before the end and gets no "Timed out".
    // Without a limit the end lies in the past already, hence the test for more than 0.
    bool late = call.Timeout > 0 && std::chrono::steady_clock::now() >= end;
    if (e.Failure == THttpFailure::InvalidUrl) Fail("Error parsing Uri", e.Failure);
    if (e.Failure == THttpFailure::InvalidHeader) Fail("Error sending request", e.Failure);
    Fail(e.Failure == THttpFailure::Timeout && late ? "Timed out" : "", e.Failure);
  }
  response->FinalizeContent();
  return response;
}

THttpCall THttpClient::CallFor(TRequest& request) const {
  std::string scheme = Text::Lower(FUri->GetScheme());
  // Tested at each send, because SetBaseUri may have changed the scheme since the client was made.
  if (scheme != "http" && scheme != "https") Fail("Error parsing Uri", THttpFailure::UnknownScheme);
  if (std::min({request.ConnectionTimeout, request.SendTimeout, request.ResponseTimeout}) < 0) {
    throw EHttpClientException("Timeout values must be non-negative", 87);
  }
  THttpCall call;
  call.Method = HttpMethodToString(request.HttpMethod);
  call.Body = request.GetBody();  // before the headers, which tell what it is
  call.Url = GetBaseUri() + EscapeTarget(request.GetTarget());
  call.Headers = HeaderLines(request);
  call.UserAgent = UserAgent;
  call.AuthType = AuthType;
  call.UserName = UserName;
  call.Password = Password;
  call.Proxy = Proxy();
  call.FollowRedirects = request.FollowRedirects;
  call.AllowHttpDowngrade = request.AllowHttpDowngrade;
  call.UseHttp2 = UseHttp2;
  call.HighestTls = EnableTLS1_3 ? TTlsVersion::V1_3 : TTlsVersion::V1_2;
  call.AllowUntrustedRoot = AllowSelfSignedCertificates;
  call.CheckRevocation = EnableCertificateRevocationCheck;
  call.ConnectTimeout = request.ConnectionTimeout;
  call.Timeout = request.ResponseTimeout;
  return call;
}

// No value leaves the choice to the system's proxies, whereas an empty THttpProxy means a direct
// connection, for a host that the bypass list names.
std::optional<THttpProxy> THttpClient::Proxy() const {
  if (ProxyUrl.empty()) return {};
  if (Bypasses(ProxyBypass, FUri->GetHost())) return THttpProxy{};
  return THttpProxy{ProxyUrl, ProxyUserName, ProxyPassword};
}

namespace THttpClientFactory {

IHttpClient CreateClient(std::string_view uri) {
  std::string error;
  IUri parsed = TUriFactory::TryParseWithError(uri, error);
  if (!parsed) throw EArgumentOutOfRangeException("Invalid Uri : " + error);
  return CreateClient(parsed);
}

IHttpClient CreateClient(const IUri& uri) {
  auto client = std::make_shared<THttpClient>(uri);
  client->ConnectionTimeout = client->SendTimeout = client->ResponseTimeout = kUsualTimeout;
  return client;
}

}  // namespace THttpClientFactory
}  // namespace Brantex
