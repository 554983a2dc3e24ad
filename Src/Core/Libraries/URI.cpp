#include "Core/Libraries/URI.h"

#include <charconv>

#include "Platform/Text.h"

namespace Brantex {
namespace {

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool BeginsUri(char c) { return IsLetter(c) || c == '_'; }
bool IsSchemeCharacter(char c) { return IsLetter(c) || IsDigit(c) || c == '+' || c == '-' || c == '.'; }

bool IsDrivePath(std::string_view text) { return text.size() > 2 && BeginsUri(text[0]) && text.substr(1, 2) == ":\\"; }

std::string WithoutLocalPath(std::string_view text) {
  if (text.starts_with("\\\\")) return "file:" + Text::Replace(text, "\\", "/");
  if (IsDrivePath(text)) return "file:///" + Text::Replace(text, "\\", "/");
  return std::string(text);
}

int DefaultPort(std::string_view scheme) { return scheme == "http" ? 80 : scheme == "https" ? 443 : -1; }

int ReadPort(std::string_view digits) {
  if (digits.empty() || !std::all_of(digits.begin(), digits.end(), IsDigit)) throw Exception("Invalid url, found : but no port");
  int port = -1;
  std::from_chars(digits.data(), digits.data() + digits.size(), port);
  return port;
}

// Cuts the text at the last mark and answers what followed it.
std::string_view CutAtLast(std::string_view& text, char mark) {
  size_t at = text.rfind(mark);
  if (at == text.npos) return {};
  std::string_view rest = text.substr(at + 1);
  text = text.substr(0, at);
  return rest;
}

std::vector<TQueryParam> SplitQuery(std::string_view text) {
  std::vector<TQueryParam> out;
  for (const std::string& item : Text::Split(text, '&')) {
    if (item.empty()) continue;
    size_t at = std::min(item.find('='), item.size());
    out.push_back({item.substr(0, at), item.substr(std::min(at + 1, item.size())), at < item.size()});
  }
  return out;
}

}  // namespace

TUriImpl::TUriImpl(std::string_view text) : FOriginal(WithoutLocalPath(text)), FPort(-1) {
  if (text.empty()) throw EArgumentException("Empty uri string");
  std::string_view rest = FOriginal;
  if (!BeginsUri(rest[0])) throw EArgumentException("Uri must start with alpha character [a..z,A..Z]");
  size_t colon = size_t(std::find_if_not(rest.begin(), rest.end(), IsSchemeCharacter) - rest.begin());
  if (colon == rest.size()) throw EArgumentException("Invalid Uri : " + FOriginal);
  if (rest[colon] != ':') throw EArgumentException("Non scheme characters found in scheme.");
  FScheme = rest.substr(0, colon);
  rest.remove_prefix(colon + 1);
  FHasAuthority = rest.starts_with("//");
  if (!FHasAuthority) {
    FPath = rest;
    return;
  }
  rest.remove_prefix(2);
  if (GetIsFile() && rest.starts_with('/')) {
    FPath = rest.substr(1);
    return;
  }
  size_t end = std::min(rest.find_first_of("/?#"), rest.size());
  if (end > 0) ReadAuthority(rest.substr(0, end));
  ReadResource(rest.substr(end));
  if (FPort == -1) FPort = DefaultPort(FScheme);
}

void TUriImpl::ReadAuthority(std::string_view text) {
  // A password may hold an "@" too, a host can't.
  if (size_t at = text.rfind('@'); at != text.npos) {
    std::string_view user = text.substr(0, at);
    text.remove_prefix(at + 1);
    size_t colon = user.find(':');
    bool hasPassword = colon != user.npos && colon + 1 < user.size() && user.find(':', colon + 1) == user.npos;
    FUsername = hasPassword ? user.substr(0, colon) : user;
    if (hasPassword) FPassword = user.substr(colon + 1);
  }
  if (text.starts_with('[')) {
    size_t end = text.rfind(']');
    if (end == text.npos) throw Exception("Missing closing ] for ipv6 address");
    FHost = text.substr(0, end + 1);
    text.remove_prefix(end + 1);
  }
  if (size_t colon = text.find(':'); colon != text.npos) {
    FPort = ReadPort(text.substr(colon + 1));
    text = text.substr(0, colon);
  }
  if (FHost.empty()) FHost = text;
  if (FHost.empty()) throw Exception("No host segment found");
  const bool isClean = std::none_of(FHost.begin(), FHost.end(), [](char c) { return uint8_t(c) <= ' ' || c == 0x7F; });
  if (!isClean) throw Exception("A host's name holds no blanks or control characters");  // a zero would end it for the system
}

void TUriImpl::ReadResource(std::string_view text) {
  FFragment = CutAtLast(text, '#');
  FQueryParams = SplitQuery(CutAtLast(text, '?'));
  FPath = text.substr(text.starts_with('/'));
}

// A port is only written for HTTP, and only when it isn't the one that goes without saying.
std::string TUriImpl::PortText() const {
  int usual = DefaultPort(Text::Lower(FScheme));
  return usual > 0 && FPort > 0 && FPort != usual ? ":" + std::to_string(FPort) : "";
}

std::string TUriImpl::GetAbsoluteUri() const {
  std::string out;
  if (!FScheme.empty()) out = FHasAuthority ? Text::Lower(FScheme) + "://" : FScheme + ":";
  if (!FUsername.empty()) out += FUsername + (FPassword.empty() ? "" : ":" + FPassword) + "@";
  out += FHost + PortText();
  if (!FPath.empty()) out += (FHasAuthority ? "/" : "") + FPath;
  if (!FQueryParams.empty()) out += "?" + GetQueryString();
  if (!FFragment.empty()) out += "#" + FFragment;
  return out;
}

std::string TUriImpl::GetBaseUriString() const { return FScheme + "://" + FHost + PortText(); }

std::string TUriImpl::GetQueryString() const {
  std::string out;
  for (const TQueryParam& param : FQueryParams) out += (out.empty() ? "" : "&") + param.Name + (param.HasValue ? "=" : "") + param.Value;
  return out;
}

std::string TUriImpl::GetPathAndQuery() const {
  std::string query = GetQueryString();
  return GetAbsolutePath() + (query.empty() ? "" : "?" + query) + (FFragment.empty() ? "" : "#" + FFragment);
}

std::string TUriImpl::GetLocalPath() const {
  std::string path = Text::Replace(FPath, "/", "\\");
  if (GetIsUnc()) return "\\\\" + FHost + "\\" + path;
  return GetIsFile() && IsDrivePath(path) ? path : GetAbsolutePath();
}

void TUriImpl::SetQueryString(std::string_view text) { FQueryParams = SplitQuery(text); }

void TUriImpl::SetBaseUriString(std::string_view text) {
  std::string error;
  IUri parsed = TUriFactory::TryParseWithError(text, error);
  if (!parsed) throw EArgumentOutOfRangeException("Invalid baseuri : " + error);
  FScheme = parsed->FScheme;
  FHost = parsed->FHost;
  FPort = parsed->FPort;
}

void TUriImpl::SetPathAndQuery(std::string_view text) {
  std::string error;
  IUri parsed = TUriFactory::TryParseWithError(GetBaseUriString() + (text.empty() ? "" : "/") + std::string(text), error);
  if (!parsed) throw EArgumentOutOfRangeException("Invalid baseuri : " + error);
  FPath = parsed->FPath;
  FFragment = parsed->FFragment;
  FQueryParams = parsed->FQueryParams;
}

namespace TUriFactory {

IUri Create() { return std::make_shared<TUriImpl>(); }
IUri Parse(std::string_view text) { return std::make_shared<TUriImpl>(text); }

IUri TryParse(std::string_view text) {
  std::string ignored;
  return TryParseWithError(text, ignored);
}

IUri TryParseWithError(std::string_view text, std::string& error) {
  error.clear();
  try {
    return Parse(Text::Trim(text));
  } catch (const Exception& e) {
    error = e.Message();
    return nullptr;
  }
}

}  // namespace TUriFactory
}  // namespace Brantex
