#pragma once
#include <curl/curl.h>

#include <optional>
#include <string>
#include <string_view>

// What our uses of libcurl share; only included by their .cpp files.
namespace Brantex {

// One transfer after the other. Connections stay open for the next one.
class TCurlHandle {
 public:
  TCurlHandle();
  ~TCurlHandle();
  TCurlHandle(const TCurlHandle&) = delete;
  TCurlHandle& operator=(const TCurlHandle&) = delete;

  template <class T>
  void Set(CURLoption option, T value) {
    Check(curl_easy_setopt(FEasy, option, value));
  }
  void Set(CURLoption option, const std::string& value) { Set(option, value.c_str()); }
  template <class T>
  T Get(CURLINFO what) const {
    T value{};
    curl_easy_getinfo(FEasy, what, &value);
    return value;
  }
  void SetServer(const std::string& protocol, const std::string& host, int port);  // reached without a proxy
  void KeepAlive();            // else a server whose machine has vanished is waited for for ever
  void TrustOwnAuthorities();  // companies have some, and name them in SSL_CERT_FILE
  CURL* Easy() const { return FEasy; }

  // Runs the transfer that the options describe. Nothing when the descriptor became readable before its end: then the progress function, if
  // there is one, was called once more and must abort an upload, since the library ends some of them as if all had been sent.
  std::optional<CURLcode> Run(int cancelHandle);

 private:
  static void Check(CURLcode code);
  CURL* FEasy;
  CURLM* FMulti;
};

}  // namespace Brantex
