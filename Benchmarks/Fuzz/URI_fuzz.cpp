// Reads any bytes as a URI. The address that a client makes of it must never mean another server.
#include <cstdio>
#include <cstdlib>

#include "Core/Libraries/URI.h"

using namespace Brantex;

namespace {

IUri Read(std::string_view text) {
  try {
    return TUriFactory::Parse(text);
  } catch (const Exception&) {
    return nullptr;
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, size_t size) {
  std::string_view text(reinterpret_cast<const char*>(data), size);
  IUri uri = Read(text);
  if (!uri) return 0;
  uri->GetLocalPath();
  for (const std::string& written : {uri->GetBaseUriString(), uri->GetAbsoluteUri()}) {
    IUri again = Read(written);
    if (!again || !uri->GetHasAuthority() || again->GetHost() == uri->GetHost()) continue;
    std::fprintf(stderr, "host %s\nwritten %s\nmeans %s\n", uri->GetHost().c_str(), written.c_str(), again->GetHost().c_str());
    std::abort();
  }
  try {
    uri->SetPathAndQuery(text);
  } catch (const EArgumentOutOfRangeException&) {
  }
  return 0;
}
