#include "PlugIns/DotNetTools/AssemblyInfo/MwAssemblyInfoToPropertySetAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/TextParts.h"

namespace Brantex {

bool TAssemblyInfoToPropSetAction::DoPropertySetOperation(IPropertySet& set) {
  std::string path;
  try {
    path = Expand(AssemblyInfoPath);
  } catch (const Exception& e) {
    throw EFailAction("Could not expand AssemblyInfo Path : " + e.Message());
  }
  if (!FileOps::IsFile(path)) throw EFailAction("AssemblyInfo file not found : " + path);
  LogInfo("Scanning AssemblyInfo file " + path);
  FFound.clear();
  auto reader = New<TBrantexAssemblyInfo>();
  reader->SetCallBack(this);
  reader->ProcessFile(path, false, true, false);
  const bool hasVersion = std::any_of(FFound.begin(), FFound.end(), [](auto& found) { return found.first == "MajorVersion"; });
  if (FailIncompleteVersion && !hasVersion) throw EFailAction("No AssemblyVersion attribute was found.");

  LogInfo("Assigning values to PropertySet " + set.GetName());
  bool isAnySet = false;
  for (const auto& [name, value] : FFound) {
    if (!set.HasProperty(name)) continue;
    LogInfo("Setting " + name + " to " + Quoted(value));
    try {
      set.SetPropertyAsString(name, value, true);
    } catch (const Exception& e) {
      throw EFailAction("Failed to set property : " + e.Message());
    }
    isAnySet = true;
  }
  if (isAnySet) return true;
  if (FailNoProperties) throw EFailAction("No properties were found to update.");
  LogWarning("Warning : No properties were found to update.");
  return true;
}

void TAssemblyInfoToPropSetAction::AssemblyInfoProcessEntry(const std::string&, const std::string& name, std::string& value) {
  const TMatch match = RegEx::Match(name, "^Assembly(.+)$");
  if (!match.Success()) return;
  const std::string property = match.GroupValue(1);
  if (property == "Version" || property == "FileVersion") ReadVersion(name, value);
  else FFound.emplace_back(property, value);
}

void TAssemblyInfoToPropSetAction::ReadVersion(const std::string& name, const std::string& value) {
  const std::string version = Text::Replace(StripQuotes(value), ".*", "");
  const TMatch match = RegEx::Match(version, R"((\d+)\.(\d+)\.?(\d+)?\.?(\d+)?)");
  if (!match.Success()) throw EFailAction("Unable to parse " + name + " string : " + version);
  if (FailIncompleteVersion && match.Groups().size() != 5) {
    throw EFailAction("Failing because " + name + " string is not a complete version number : " + version);
  }
  const std::string prefix = name == "AssemblyFileVersion" ? "File" : "";
  size_t group = 0;
  for (const char* part : {"MajorVersion", "MinorVersion", "BuildVersion", "RevisionVersion"}) {
    const std::string number = match.GroupValue(++group);
    FFound.emplace_back(prefix + part, number.empty() ? "0" : number);
  }
}

// clang-format off
const TClass& TAssemblyInfoToPropSetAction::Class() {
  using T = TAssemblyInfoToPropSetAction;
  static const TClass& info = Describe<T, TPropertySetBaseAction>("TAssemblyInfoToPropSetAction")
      .Title("PropertySet load from AssemblyInfo").HelpPage(4755)
      .StoredAs("action.propertyset.loadfrom.assemblyinfo")
      .Summary("Reads the assembly attributes of a source file into a property set.")
      .Published<&T::AssemblyInfoPath>("AssemblyInfoPath").Caption("AssemblyInfo file")
      .Published<&T::FailIncompleteVersion>("FailIncompleteVersion").Default(true)
          .Caption("Fail if a complete AssemblyVersion attribute is not present")
      .Published<&T::FailNoProperties>("FailNoProperties").Default(true).Caption("Fail if no properties are assigned");
  return info;
}

}  // namespace Brantex
