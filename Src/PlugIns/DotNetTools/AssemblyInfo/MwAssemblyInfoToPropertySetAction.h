#pragma once
#include "Core/BuiltInActions/PropertySets/BaseAction.h"
#include "PlugIns/DotNetTools/AssemblyInfo/AssemblyInfo.h"

namespace Brantex {

// Reads the assembly attributes of a source file into the properties of the same names.
class TAssemblyInfoToPropSetAction : public TPropertySetBaseAction, public IBrantexAssemblyInfoCallBack {
 public:
  CORVANE_CLASS(TAssemblyInfoToPropSetAction)
  std::string GetFormattedDescription() override { return "Load [ " + AssemblyInfoPath + " ] to [ " + PropertySetName + " ]"; }

  void OnProcessFile(const std::string&, TBrantexAssemblyInfo&) override {}
  void AssemblyInfoProcessMessage(const std::string& text, TStatusTag status) override { SendMessage(text, status); }
  void AssemblyInfoProcessEntry(const std::string& fileName, const std::string& name, std::string& value) override;

  TFileName AssemblyInfoPath;
  bool FailIncompleteVersion = true, FailNoProperties = true;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;

 private:
  void ReadVersion(const std::string& name, const std::string& value);
  std::vector<std::pair<std::string, std::string>> FFound;  // names of properties and their values
};

}  // namespace Brantex
