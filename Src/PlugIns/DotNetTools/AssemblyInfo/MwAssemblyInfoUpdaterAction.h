#pragma once
#include "Core/Actions/Base.h"
#include "PlugIns/DotNetTools/AssemblyInfo/AssemblyInfo.h"

namespace Brantex {

// Sets assembly attributes in source files: those that the user lists, and versions from a property set.
class TMwAssemblyInfoUpdaterAction : public TMwAction, public IActionRenameVariableReferences, public IBrantexAssemblyInfoCallBack {
 public:
  CORVANE_CLASS(TMwAssemblyInfoUpdaterAction)
  void Init() override;
  std::string GetFormattedDescription() override;
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;
  void RenameVariableReference(const TStrings& renames) override;

  void OnProcessFile(const std::string& fileName, TBrantexAssemblyInfo& updater) override;
  void AssemblyInfoProcessMessage(const std::string& text, TStatusTag status) override { SendMessage(text, status); }
  void AssemblyInfoProcessEntry(const std::string& fileName, const std::string& name, std::string& value) override;

  std::shared_ptr<TStrings> Selection = New<TStrings>(), Attributes = New<TStrings>();
  bool BackupFiles = true, Recurse = false, FullyQualifyPropSet = false, UpdateOnly = false;
  bool UpdateAssemblyVersion = false, UpdateAssemblyFileVersion = false;
  TPropertySetName PropertySetForVersion;

 private:
  struct TFoundFile {
    std::string Path;
    bool IsNamed;  // by the user; else a wildcard found it
  };
  bool FindFiles(std::vector<TFoundFile>& files);
  bool AddEntries(TBrantexAssemblyInfo& updater);
  bool AddVersion(TBrantexAssemblyInfo& updater, const std::string& name, bool isFileVersion);
};

}  // namespace Brantex
