#pragma once
#include "Platform/Xml.h"

struct _xmlDoc;

namespace Brantex {

// What calls libxslt.
struct TXsltModule {
  static constexpr const char* kName = "Xslt";
  std::shared_ptr<void> (*Load)(const std::string& path);
  std::string (*Transform)(void* stylesheet, _xmlDoc* document, const std::vector<std::pair<std::string, std::string>>& parameters);
};

}  // namespace Brantex
