#include "PlugIns/Internet/Secrets/StoreServer.h"

namespace Brantex {

TStoreServer& TStoreServer::WithoutProxy() {
  FClient->ProxyUrl = "http://none";
  FClient->ProxyBypass = "*";
  return *this;
}

TStoreAnswer TStoreServer::Send(THttpMethod method, const std::string& resource, const TPrepare& prepare) {
  const IHttpRequest request = FClient->CreateRequest(resource);
  request->WillNotFollowRedirects();
  request->HttpMethod = method;
  prepare(*request);
  try {
    const IHttpResponse response = FClient->Send(request, FCaller.Stop);
    return {response->GetStatusCode(), response->GetResponseStream().str(), response->GetHeaders().GetValue("Location")};
  } catch (const EHttpClientException& e) {
    if (FCaller.Stop->IsCancelled()) throw EStopped();
    const std::string reason = e.what();  // often ": " and what happened
    throw Exception(FAddress + (reason.starts_with(':') ? "" : ": ") + reason);
  }
}

TStoreAnswer TStoreServer::GetPatiently(const std::string& resource, const TPrepare& prepare) {
  for (int retries = 0;; ++retries) {
    const TStoreAnswer answer = Send(THttpMethod::GET, resource, prepare);
    const bool isBusy = answer.Status == 404 || answer.Status == 410 || answer.Status == 429 || answer.Status >= 500;
    if (!isBusy || retries == 4) return answer;
    if (FCaller.Stop->WaitFor(1000)) throw EStopped();
  }
}

std::string EncodePath(const std::string& text, bool keepSlashes) {
  for (const std::string& element : Text::Split(text, '/')) {
    if (element == "." || element == "..") throw EArgumentException("\"" + text + "\" can't be part of an address");
  }
  std::string out;
  for (unsigned char c : text) {
    const bool isPlain = std::isalnum(c) || std::strchr("-._~!$&'()*+,;=:@", c) || (c == '/' && keepSlashes);
    if (c != 0 && c < 0x80 && isPlain) out += char(c);
    else out.append({'%', "0123456789ABCDEF"[c >> 4], "0123456789ABCDEF"[c & 15]});
  }
  return out;
}

const std::string& HostLabel(const std::string& text) {
  const bool isLabel = !text.empty() && std::all_of(text.begin(), text.end(), [](unsigned char c) { return std::isalnum(c) || c == '-'; });
  if (!isLabel) throw EArgumentException("\"" + text + "\" can't be part of a server's name");
  return text;
}

TStoreJson::TStoreJson(const std::string& text, const std::string& failure) {
  try {
    FNode = TYAML::LoadFromString(text, {.JSONMode = true}).GetRoot();
  } catch (const EYAMLParseException&) {
    throw Exception(failure);
  }
}

std::optional<TStoreJson> TStoreJson::Member(const std::string& name) const {
  TYAMLNode value;
  if (!FNode->IsMapping() || !FNode->TryGetValue(name, value)) return {};
  return TStoreJson(value);
}

std::optional<std::string> TStoreJson::Text(const std::string& name) const {
  const auto member = Member(name);
  if (!member) return {};
  return member->FNode->IsCollection() ? TYAML::WriteToJSONString(*member->FNode, {.PrettyPrint = false}) : member->FNode->AsString();
}

}  // namespace Brantex
