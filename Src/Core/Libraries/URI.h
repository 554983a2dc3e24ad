#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"

namespace Brantex {

// A value that a call can't work with.
struct EArgumentException : Exception {
  using Exception::Exception;
};
struct EArgumentOutOfRangeException : EArgumentException {
  using EArgumentException::EArgumentException;
};

struct TQueryParam {
  std::string Name, Value;
  bool HasValue = true;  // an "=" stands behind the name
  bool operator==(const TQueryParam&) const = default;
};

// The parts of a URI. Each keeps the characters of the text it came from: nothing is percent-decoded or encoded here.
// "C:\dir\a.txt" and "\\server\share\a" are read too, as URIs of the scheme "file".
class TUriImpl {
 public:
  TUriImpl() = default;                      // every part empty
  explicit TUriImpl(std::string_view text);  // raises Exception

  const std::string& GetOriginal() const { return FOriginal; }
  const std::string& GetScheme() const { return FScheme; }
  const std::string& GetUsername() const { return FUsername; }
  const std::string& GetPassword() const { return FPassword; }
  const std::string& GetHost() const { return FHost; }  // an IPv6 address keeps its brackets
  int GetPort() const { return FPort; }                 // -1 when none is known
  const std::string& GetPath() const { return FPath; }  // without the leading "/"
  const std::string& GetFragment() const { return FFragment; }
  const std::vector<TQueryParam>& GetQueryParams() const { return FQueryParams; }
  bool GetHasAuthority() const { return FHasAuthority; }
  bool GetIsEmpty() const { return FScheme.empty(); }
  bool GetIsFile() const { return FScheme == "file"; }
  bool GetIsUnc() const { return GetIsFile() && !FHost.empty(); }

  std::string GetAbsoluteUri() const;
  std::string GetBaseUriString() const;  // scheme, host and port
  std::string GetAbsolutePath() const { return "/" + FPath; }
  std::string GetQueryString() const;
  std::string GetPathAndQuery() const;  // and the fragment
  std::string GetLocalPath() const;     // of a file; for other schemes the path
  std::string ToString() const { return GetAbsoluteUri(); }

  void SetScheme(std::string_view value) { FScheme = value; }
  void SetUsername(std::string_view value) { FUsername = value; }
  void SetPassword(std::string_view value) { FPassword = value; }
  void SetHost(std::string_view value) { FHost = value; }
  void SetPort(int value) { FPort = value; }
  void SetPath(std::string_view value) { FPath = value; }
  void SetFragment(std::string_view value) { FFragment = value; }
  void SetQueryParams(std::vector<TQueryParam> value) { FQueryParams = std::move(value); }
  void SetQueryString(std::string_view text);
  // Both raise EArgumentOutOfRangeException and then leave the URI as it was.
  void SetBaseUriString(std::string_view text);  // other parts stay
  void SetPathAndQuery(std::string_view text);

 private:
  void ReadAuthority(std::string_view text);
  void ReadResource(std::string_view text);
  std::string PortText() const;

  std::string FOriginal, FScheme, FUsername, FPassword, FHost, FPath, FFragment;
  int FPort = 0;
  std::vector<TQueryParam> FQueryParams;
  bool FHasAuthority = false;
};

// URIs are shared: who changes one changes it for all who hold it.
using IUri = std::shared_ptr<TUriImpl>;

namespace TUriFactory {

IUri Create();                      // an empty URI
IUri Parse(std::string_view text);  // raises Exception
// Null when the text, without blanks around it, is no URI.
IUri TryParse(std::string_view text);
IUri TryParseWithError(std::string_view text, std::string& error);

}  // namespace TUriFactory
}  // namespace Brantex
