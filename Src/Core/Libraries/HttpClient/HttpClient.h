#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "Core/Libraries/CancellationToken.h"
#include "Core/Libraries/HttpClient/Request.h"
#include "Core/Libraries/HttpClient/Response.h"
#include "Platform/Http.h"

namespace Brantex {

// Sends requests to one server, one at a time:
//
//   IHttpClient client = THttpClientFactory::CreateClient("https://vault.example:8200");
//   IHttpResponse response = client->Get(client->CreateRequest("/v1/secret")->WithAccept("application/json"));
//   if (response->GetStatusCode() == 200) use(response->GetResponse());
//
// Any status is an answer, but for a refused login: 401 when an AuthType is set, and 407.
class THttpClient {
 public:
  explicit THttpClient(IUri uri) : FUri(std::move(uri)) {}

  std::string GetBaseUri() const { return FUri->GetBaseUriString(); }
  void SetBaseUri(std::string_view value) { FUri->SetBaseUriString(value); }

  std::string UserAgent = "Brantex.HttpClient";
  THttpAuthType AuthType = THttpAuthType::None;
  std::string UserName, Password;
  std::string ProxyUrl;     // empty: the system's proxies
  std::string ProxyBypass;  // hosts that ProxyUrl is not for, parted by ";" or blanks; "*" is any text, "<local>" any name without a dot
  std::string ProxyUserName, ProxyPassword;
  bool UseHttp2 = false;
  bool EnableTLS1_3 = false;
  bool EnableCertificateRevocationCheck = false;
  bool AllowSelfSignedCertificates = false;  // any root will do; the name and the dates of a certificate must be right all the same
  int ConnectionTimeout = 0, SendTimeout = 0, ResponseTimeout = 0;  // what new requests begin with
  int64_t MaxResponseSize = 0;                                      // in bytes; 0 is without limit

  // A resource is a path of this server, perhaps with a query. An empty one is the client's own URI, and shares it; one that begins with
  // "?" keeps its path. Raises EArgumentException.
  IHttpRequest CreateRequest(std::string_view resource);
  IHttpRequest CreateRequest(const IUri& uri);  // of which only path and query count

  // Each raises EHttpClientException when no answer came.
  using TToken = std::shared_ptr<ICancellationToken>;
  IHttpResponse Get(const IHttpRequest& request, const TToken& token = {}) { return Send(THttpMethod::GET, request, token); }
  IHttpResponse Post(const IHttpRequest& request, const TToken& token = {}) { return Send(THttpMethod::POST, request, token); }
  IHttpResponse Patch(const IHttpRequest& request, const TToken& token = {}) { return Send(THttpMethod::PATCH, request, token); }
  IHttpResponse Put(const IHttpRequest& request, const TToken& token = {}) { return Send(THttpMethod::PUT, request, token); }
  IHttpResponse Delete(const IHttpRequest& request, const TToken& token = {}) { return Send(THttpMethod::DELETE, request, token); }
  IHttpResponse Send(const IHttpRequest& request, const TToken& token = {});

 private:
  IHttpResponse Send(THttpMethod method, const IHttpRequest& request, const TToken& token);
  THttpCall CallFor(TRequest& request) const;
  std::optional<THttpProxy> Proxy() const;

  IUri FUri;
  THttpSession FSession;
  std::atomic<bool> FBusy = false;
};

using IHttpClient = std::shared_ptr<THttpClient>;

// Clients whose requests may take a minute.
namespace THttpClientFactory {

IHttpClient CreateClient(std::string_view uri);  // raises EArgumentOutOfRangeException
IHttpClient CreateClient(const IUri& uri);

}  // namespace THttpClientFactory
}  // namespace Brantex
