#pragma once
#include <string>
#include <string_view>

#include "Platform/Exception.h"

namespace Brantex {

enum class THttpMethod { GET, POST, PUT, PATCH, DELETE };

// A request that got no answer. The code is one of those that ClientErrorToString knows.
struct EHttpClientException : Exception {
  EHttpClientException(const std::string& message, int code) : Exception(message), ErrorCode(code) {}
  int ErrorCode;
};

std::string HttpMethodToString(THttpMethod method);
std::string ClientErrorToString(std::string_view prefix, int code);  // "prefix: text"; the ": " is always there

// As forms and queries are written: a blank becomes "+".
std::string UrlEncode(std::string_view value);
std::string UrlDecode(std::string_view value);  // what is no valid escape stays

// The last element of a file name that somebody else chose, so that it can't lead out of a folder; empty when none is left.
std::string FileNameOnly(std::string_view name);
std::string FileNameFromServer(std::string_view name);  // which chooses no folder, and makes no hidden file such as .bashrc

}  // namespace Brantex
