#include "Core/Libraries/YAML/Document.h"

#include <utility>

#include "Core/Libraries/YAML/Path.h"
#include "Core/Libraries/YAML/YAML.h"

namespace Brantex {

bool TYAMLVersionDirective::IsCompatible(const TYAMLVersionDirective& other) const {
  auto known = [](const TYAMLVersionDirective& version) { return version.Major == 1 && (version.Minor == 1 || version.Minor == 2); };
  return known(*this) && known(other);
}

TYAMLDocument::TYAMLDocument(TYAMLNode root, TYAMLVersionDirective version, std::vector<TYAMLTagDirective> tagDirectives)
    : FRoot(std::move(root)), FVersion(version), FTagDirectives(std::move(tagDirectives)) {}

std::shared_ptr<TYAMLSequence> TYAMLDocument::Query(std::string_view path) const { return TYAMLPathProcessor::Query(FRoot, path); }
bool TYAMLDocument::QuerySingle(std::string_view path, TYAMLNode& value) const {
  return TYAMLPathProcessor::QuerySingle(FRoot, path, value);
}
std::string TYAMLDocument::ToYAMLString() const { return TYAML::WriteToString(*this); }
void TYAMLDocument::WriteToFile(const std::string& fileName) const { TYAML::WriteToFile(*this, fileName); }

}  // namespace Brantex
