#include "Core/Libraries/HttpClient/Utils.h"

#include <cstdio>

#include "Platform/Text.h"

namespace Brantex {
namespace {

const std::map<int, const char*> errors = {
    {12001, "Out of handles."},
    {12002, "Timeout."},
    {12004, "Internal error."},
    {12005, "Invalid url."},
    {12006, "Unrecognized scheme."},
    {12007, "Name not resolved."},
    {12009, "Invalid option."},
    {12011, "Option not settable."},
    {12012, "Shutdown."},
    {12015, "Login failure."},
    {12017, "Operation cancelled."},
    {12018, "Incorrect handle type."},
    {12019, "Incorrect handle state."},
    {12029, "Cannot connect."},
    {12030, "Connection error."},
    {12032, "Resend Request."},
    {12037, "A required certificate is not within its validity period."},
    {12038, "A certificate CN name does not match the passed value."},
    {12044, "The server requires SSL client Authentication."},
    {12045, "A certificate chain was processed, but terminated in a root certificate that is not trusted by the trust provider."},
    {12057, "Certificate revocation cannot be checked because the revocation server was offline."},
    {12100, "Cannot call before open."},
    {12101, "Cannot call before send."},
    {12102, "Cannot call after send."},
    {12103, "Cannot call after open."},
    {12150, "Header not found."},
    {12152, "Invalid server response."},
    {12153, "Invalid header"},
    {12154, "Invalid query request."},
    {12155, "Header already exists"},
    {12156, "Redirect failed."},
    {12157, "An error occurred with a secure channel."},
    {12166, "An error occurred executing the script code in the Proxy Auto-Configuration (PAC) file."},
    {12167, "The PAC file cannot be downloaded."},
    {12169, "Invalid certificate."},
    {12170, "A certificate has been revoked"},
    {12172, "Not Initialized."},
    {12175, "One or more errors were found in the Secure Sockets Layer (SSL) certificate sent by the server."},
    {12178, "A proxy for the specified URL cannot be located."},
    {12179, "A certificate is not valid for the requested usage"},
    {12180, "a proxy for the specified URL cannot be located."},
    {12181, "A larger number of headers were present in a response than WinHTTP could receive."},
    {12182, "The size of headers received exceeds the limit for the request handle"},
    {12183, "An overflow condition is encountered in the course of parsing chunked encoding."},
    {12184, "An incoming response exceeds an internal WinHTTP size limit."},
    {12185,
     "The context for the SSL client certificate does not have a private key associated with it. "
     "The client certificate may have been imported to the computer without the private key."},
    {12186, "The application does not have the required privileges to access the private key associated with the client certificate."},
    {int(0x8000FFFF), "Unexpected value"},
};

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  c |= 0x20;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

}  // namespace

std::string HttpMethodToString(THttpMethod method) {
  static const char* const names[] = {"GET", "POST", "PUT", "PATCH", "DELETE"};
  return names[int(method)];
}

std::string ClientErrorToString(std::string_view prefix, int code) {
  std::string out = std::string(prefix) + ": ";
  if (auto found = errors.find(code); found != errors.end()) return out + found->second;
  char number[9];
  std::snprintf(number, sizeof number, "%08X", unsigned(code));
  return out + "Unknown Error 0x" + number;
}

std::string UrlEncode(std::string_view value) {
  static const char digits[] = "0123456789ABCDEF";
  std::string out;
  for (unsigned char c : value) {
    bool plain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '-' || c == '.' || c == '_' || c == '~';
    if (plain) out += char(c);
    else if (c == ' ') out += '+';
    else out.append({'%', digits[c >> 4], digits[c & 15]});
  }
  return out;
}

std::string UrlDecode(std::string_view value) {
  std::string out;
  for (size_t i = 0; i < value.size(); ++i) {
    bool escaped = value[i] == '%' && i + 2 < value.size() && HexDigit(value[i + 1]) >= 0 && HexDigit(value[i + 2]) >= 0;
    if (escaped) {
      out += char(HexDigit(value[i + 1]) << 4 | HexDigit(value[i + 2]));
      i += 2;
    } else {
      out += value[i] == '+' ? ' ' : value[i];
    }
  }
  return out;
}

std::string FileNameOnly(std::string_view name) {
  name.remove_prefix(name.find_last_of("/\\") + 1);  // npos + 1 is 0
  return name == "." || name == ".." || name.find('\0') != name.npos ? "" : std::string(name);
}

std::string FileNameFromServer(std::string_view name) {
  const std::string plain = FileNameOnly(name);
  return plain.substr(std::min(plain.find_first_not_of('.'), plain.size()));
}

}  // namespace Brantex
