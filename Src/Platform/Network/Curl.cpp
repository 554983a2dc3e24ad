#include "Platform/Network/Curl.h"

#include <climits>

#include "Platform/Environment.h"
#include "Platform/Exception.h"
#include "Platform/Sockets.h"
#include "Platform/Threads.h"

namespace Brantex {

TCurlHandle::TCurlHandle() {
  static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (ready != CURLE_OK) throw Exception(curl_easy_strerror(ready));
  FEasy = curl_easy_init();
  FMulti = curl_multi_init();
  if (!FEasy || !FMulti) throw std::bad_alloc();
}

TCurlHandle::~TCurlHandle() {
  curl_multi_remove_handle(FMulti, FEasy);
  curl_easy_cleanup(FEasy);
  curl_multi_cleanup(FMulti);
}

void TCurlHandle::Check(CURLcode code) {
  if (code != CURLE_OK) throw Exception(std::string("Could not configure request : ") + curl_easy_strerror(code));
}

void TCurlHandle::SetServer(const std::string& protocol, const std::string& host, int port) {
  const bool isIPv6 = host.find(':') != host.npos && !host.starts_with('[');
  Set(CURLOPT_URL, protocol + "://" + (isIPv6 ? "[" + host + "]" : host) + ":" + std::to_string(port));
  Set(CURLOPT_PROXY, "");
}

void TCurlHandle::KeepAlive() {
  Set(CURLOPT_TCP_KEEPALIVE, 1L);
  Set(CURLOPT_TCP_KEEPIDLE, 30L);  // seconds; after nine questions without an answer the connection ends
  Set(CURLOPT_TCP_KEEPINTVL, 10L);
}

void TCurlHandle::TrustOwnAuthorities() {
  if (const std::string file = Environment::Get("SSL_CERT_FILE"); !file.empty()) Set(CURLOPT_CAINFO, file);
}

std::optional<CURLcode> TCurlHandle::Run(int cancelHandle) {
  const TServerNames names;
  curl_multi_add_handle(FMulti, FEasy);
  TFinally removing([&] { curl_multi_remove_handle(FMulti, FEasy); });
  for (int running = 1; running > 0;) {
    curl_waitfd cancelled{cancelHandle, CURL_WAIT_POLLIN, 0};
    curl_multi_poll(FMulti, &cancelled, cancelHandle >= 0, INT_MAX, nullptr);
    if (curl_multi_perform(FMulti, &running) != CURLM_OK) return CURLE_OUT_OF_MEMORY;
    if (cancelled.revents) return {};
  }
  int left;
  const CURLMsg* done = curl_multi_info_read(FMulti, &left);
  return done ? done->data.result : CURLE_OK;
}

}  // namespace Brantex
