#include "PlugIns/FileAndMiscPackage/ActionHelpers.h"

#include "Core/ProjectObjects/FileSet.h"
#include "Core/Utils/Path.h"
#include "Core/Validation.h"

namespace Brantex {

void AddLines(TStrings& list, std::initializer_list<std::string> lines) {
  for (const std::string& line : lines) list.Add(line);
}

std::string Quoted(const std::string& text) { return '"' + text + '"'; }

bool Require(TMwActionValidationError& error, const std::string& value, const std::string& propertyCaption, const std::string& message) {
  if (value.empty()) error.AddError(propertyCaption, message);
  return !value.empty();
}

bool TryExpandPath(TMwAction& action, const std::string& propertyName, const std::string& value, std::string& path, bool failIfBlank) {
  if (!action.TryExpandExpression(propertyName, value, path, failIfBlank)) return false;
  path = TPathUtils::Native(path);
  return true;
}

std::optional<std::vector<std::string>> FilesOfFileSet(TMwAction& action, const std::string& name) {
  TAquiredObject<IMwFileSet> fileSet(action.GetProjectObjectService(), name, "FileSetObject");
  if (!fileSet) return {};
  return fileSet->GetFileList();
}

}  // namespace Brantex
