#pragma once
#include "Core/Interfaces.h"
#include "Core/ProjectObjects/List.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {

// Stands for a project while a part of it runs beside the rest: the objects that the part defines belong to the proxy and go with it. All
// else is the project's own.
class TProjectProxy : public TSerializableObject, public IMwProject {
 public:
  CORVANE_CLASS(TProjectProxy)
  explicit TProjectProxy(PProject project) : FProject(std::move(project)) {}
  void Init() override;
  TSerializable GetImplementation() override { return FProject->AsSerializable()->GetImplementation(); }  // what files hold
  const PProject& RootProject() const { return FProject; }

  TSerializable AsSerializable() override { return Self<TProjectProxy>(); }
  PProject AsProject() override { return Self<TProjectProxy>(); }
  std::shared_ptr<TMwProjectObjectServiceImpl> GetProjectObjectService() override { return FProjectObjectService; }
  // As it is now: the own objects and those of the project that they don't hide.
  std::shared_ptr<TMwProjectObjectList> GetProjectObjectList() override;
  std::shared_ptr<TMwPropertySetServiceImpl> GetPropertySetService() override { return FPropertySetService; }
  std::shared_ptr<TMwFileSetServiceImpl> GetFileSetService() override { return FFileSetService; }
  void ResetProjectObjects() override;

  // Answered by the project.
  std::string GetName() override { return FProject->GetName(); }
  void SetName(const std::string& value) override { FProject->SetName(value); }
  std::string GetFileName() override { return FProject->GetFileName(); }
  void SetFileName(const std::string& value) override { FProject->SetFileName(value); }
  void SetModified(bool value) override { FProject->SetModified(value); }
  bool GetModified() override { return FProject->GetModified(); }
  void SetIsIncluded(bool value) override { FProject->SetIsIncluded(value); }
  bool GetIsIncluded() override { return FProject->GetIsIncluded(); }
  void SetStoredIDs(std::map<std::string, std::string> ids) override { FProject->SetStoredIDs(std::move(ids)); }
  std::string GetStoredID(const std::string& id) override { return FProject->GetStoredID(id); }
  void SetEditPassword(const std::string& value) override { FProject->SetEditPassword(value); }
  std::string GetEditPassword() override { return FProject->GetEditPassword(); }
  std::shared_ptr<TMwProjectGlobalScript> GetProjectGlobalScript(const std::string& scriptLanguage) override {
    return FProject->GetProjectGlobalScript(scriptLanguage);
  }
  std::shared_ptr<TMwProjectGlobalScript> GetProjectGlobalScript(int index) override { return FProject->GetProjectGlobalScript(index); }
  int GetProjectGlobalScriptCount() override { return FProject->GetProjectGlobalScriptCount(); }
  std::vector<std::string> ValidateProjectIDs() override { return FProject->ValidateProjectIDs(); }
  void RenewCopiedIDs() override { FProject->RenewCopiedIDs(); }
  std::shared_ptr<TTargetCollection> GetActionLists() override { return FProject->GetActionLists(); }
  PVariableNameSpace GetVariables() override { return FProject->GetVariables(); }
  PVariableNameSpace GetRuntimeDefinedVariables() override { return FProject->GetRuntimeDefinedVariables(); }
  std::string GetProjectAuthor() override { return FProject->GetProjectAuthor(); }
  std::string GetProjectNotes() override { return FProject->GetProjectNotes(); }
  void SetProjectAuthor(const std::string& value) override { FProject->SetProjectAuthor(value); }
  void SetProjectNotes(const std::string& value) override { FProject->SetProjectNotes(value); }
  std::string GetProjectID() override { return FProject->GetProjectID(); }
  void SetProjectID(const std::string& value) override { FProject->SetProjectID(value); }
  TCryptoAlgorithm GetCryptoAlgorithm() override { return FProject->GetCryptoAlgorithm(); }
  void SetCryptoAlgorithm(TCryptoAlgorithm value) override { FProject->SetCryptoAlgorithm(value); }
  void ReloadAllCustomActionsFromPackageDefs() override { FProject->ReloadAllCustomActionsFromPackageDefs(); }
  bool GetProjectHasActions() override { return FProject->GetProjectHasActions(); }
  void ResetBuildStatus() override { FProject->ResetBuildStatus(); }
  std::shared_ptr<TMwActionValidateErrorList> ValidateProject(const std::shared_ptr<TMwApplication>& instance) override {
    return FProject->ValidateProject(instance);
  }
  std::shared_ptr<TMwActionValidateErrorList> ValidateSelectedActions(const std::shared_ptr<TMwApplication>& instance,
                                                                      const std::vector<std::shared_ptr<TMwAction>>& selectedActions,
                                                                      bool includeChildActions) override {
    return FProject->ValidateSelectedActions(instance, selectedActions, includeChildActions);
  }
  void ResetLocalVariables() override { FProject->ResetLocalVariables(); }
  std::shared_ptr<TMwAction> FindActionByOriginalID(const std::string& originalID) override {
    return FProject->FindActionByOriginalID(originalID);
  }
  void AddRuntimeDefinedVariable(const std::string& name, TVariableType type, const std::string& formatString,
                                 const std::string& defaultValue, bool makeEnv, bool isMacro, bool isPersistent) override {
    FProject->AddRuntimeDefinedVariable(name, type, formatString, defaultValue, makeEnv, isMacro, isPersistent);
  }
  void AddRuntimeDefinedVariable(const PVariable& variable) override { FProject->AddRuntimeDefinedVariable(variable); }
  std::shared_ptr<TActionBreakPointList> GetBreakPoints() override { return FProject->GetBreakPoints(); }
  void LoadBreakPoints() override { FProject->LoadBreakPoints(); }
  void SaveBreakPoints() override { FProject->SaveBreakPoints(); }
  TMwProjectInfo& GetInfo() override { return FProject->GetInfo(); }
  TVariant FindExpressionObject(std::string_view name) override;
  void SaveProjectInfo() override { FProject->SaveProjectInfo(); }
  void LoadProjectInfo(bool attemptToUpgrade) override { FProject->LoadProjectInfo(attemptToUpgrade); }
  std::string GetProjectInfoFilename() override { return FProject->GetProjectInfoFilename(); }

 private:
  const PProject FProject;
  std::shared_ptr<TMwProjectObjectList> FObjects;
  std::shared_ptr<TMwProjectObjectServiceImpl> FProjectObjectService;
  std::shared_ptr<TMwPropertySetServiceImpl> FPropertySetService;
  std::shared_ptr<TMwFileSetServiceImpl> FFileSetService;
};

}  // namespace Brantex
