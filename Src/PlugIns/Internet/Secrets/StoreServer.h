#pragma once
#include <functional>
#include <string>

#include "Core/Libraries/CancellationToken.h"
#include "Core/Libraries/HttpClient/HttpClient.h"
#include "Core/Libraries/YAML/YAML.h"
#include "Platform/Sockets.h"

namespace Brantex {

// What the client of a secret store needs of the action that it works for.
struct TStoreCaller {
  std::shared_ptr<ICancellationToken> Stop = TCancellationTokenSourceFactory::Create().Token();
  std::function<void(const std::string&)> KeepSecret = [](const std::string&) {};  // no line of the log may show it
  std::function<void(const std::string&)> Warn = [](const std::string&) {};
};

struct TStoreAnswer {
  int Status = 0;
  std::string Body, Location;  // the latter of a redirect
};

// Calls one server. No call follows a redirect: it would take the tokens along. Each raises EStopped when the caller is stopped.
class TStoreServer {
 public:
  TStoreServer(const TStoreCaller& caller, const std::string& address)
      : FCaller(caller), FAddress(address), FClient(THttpClientFactory::CreateClient(address)) {
    FClient->EnableTLS1_3 = true;  // some stores speak nothing else
  }
  // One of this machine's neighbourhood, which hands out credentials: no proxy may see them.
  TStoreServer& WithoutProxy();

  using TPrepare = std::function<void(TRequest& request)>;
  TStoreAnswer Send(THttpMethod method, const std::string& resource, const TPrepare& prepare);
  // Asks up to five times, a second apart, while the server isn't ready.
  TStoreAnswer GetPatiently(const std::string& resource, const TPrepare& prepare);

 private:
  const TStoreCaller& FCaller;
  const std::string FAddress;
  IHttpClient FClient;
};

// As one element of a URL's path, or with `keepSlashes` as several. Raises EArgumentException for ".." among them, which would lead
// elsewhere.
std::string EncodePath(const std::string& text, bool keepSlashes = false);

// The text again, when it is one part of a host's name and nothing more. Raises EArgumentException: the tokens would go elsewhere.
const std::string& HostLabel(const std::string& text);

// The members of an answer. Nothing is quoted here, since it may hold secrets.
class TStoreJson {
 public:
  TStoreJson(const std::string& text, const std::string& failure);  // raises Exception with that text when it is no JSON
  explicit TStoreJson(TYAMLNode node) : FNode(std::move(node)) {}
  std::optional<TStoreJson> Member(const std::string& name) const;
  std::optional<std::string> Text(const std::string& name) const;  // null is empty; an object is its JSON text
  const TYAMLNode& Node() const { return FNode; }

 private:
  TYAMLNode FNode;
};

}  // namespace Brantex
