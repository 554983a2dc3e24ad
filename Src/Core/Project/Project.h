#pragma once
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>

#include "Core/Interfaces.h"
#include "Core/Project/DebuggingInfo.h"
#include "Core/Project/GlobalScript.h"
#include "Core/ProjectObjects/Info.h"
#include "Core/ProjectObjects/List.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {

inline constexpr const char* cRuntimeDefinedGroup = "Runtime Defined";  // of the variables that only a run has made

// A project in memory: action lists, variables, scripts and named objects. A new one has an empty list "Default" and counts as modified.
class TMwProject : public TSerializableObject, public IMwProject {
 public:
  CORVANE_CLASS(TMwProject)
  static void RegisterTypes();

  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Loaded() override { FInfo.SetProjectFilename(FFileName); }
  void NoteFile() { FFileState = StateOfFile(); }                                    // as it is now, it is this project
  bool HasFileChanged() const { return FFileState && FFileState != StateOfFile(); }  // by somebody else
  // What is stored in place of a variable; a null leaves it out.
  std::map<PVariable, PVariable> StoredInstead;

  TSerializable AsSerializable() override { return Self<TMwProject>(); }
  PProject AsProject() override { return Self<TMwProject>(); }
  std::string GetName() override { return FName; }
  void SetName(const std::string& value) override { FName = value; }
  std::string GetFileName() override { return FFileName; }
  void SetFileName(const std::string& value) override;
  void SetModified(bool value) override { FModified = value; }
  bool GetModified() override { return FModified || FInfo.GetModified() || (FDebuggingInfo && FDebuggingInfo->GetModified()); }
  void SetIsIncluded(bool value) override { FIsIncluded = value; }
  bool GetIsIncluded() override { return FIsIncluded; }
  void SetStoredIDs(std::map<std::string, std::string> ids) override { FStoredIDs = std::move(ids); }
  std::string GetStoredID(const std::string& id) override;
  void SetEditPassword(const std::string& value) override;
  std::string GetEditPassword() override;
  std::shared_ptr<TMwProjectGlobalScript> GetProjectGlobalScript(const std::string& scriptLanguage) override;
  std::shared_ptr<TMwProjectGlobalScript> GetProjectGlobalScript(int index) override;
  int GetProjectGlobalScriptCount() override;
  std::vector<std::string> ValidateProjectIDs() override { return MakeIDsUnique(false); }
  void RenewCopiedIDs() override { MakeIDsUnique(true); }
  std::shared_ptr<TTargetCollection> GetActionLists() override { return FActionLists; }
  PVariableNameSpace GetVariables() override { return FVariables; }
  std::shared_ptr<TMwProjectObjectServiceImpl> GetProjectObjectService() override { return FProjectObjectService; }
  std::shared_ptr<TMwProjectObjectList> GetProjectObjectList() override { return FObjects; }
  std::shared_ptr<TMwPropertySetServiceImpl> GetPropertySetService() override { return FPropertySetService; }
  std::shared_ptr<TMwFileSetServiceImpl> GetFileSetService() override { return FFileSetService; }
  PVariableNameSpace GetRuntimeDefinedVariables() override { return FRuntimeDefinedVariables; }
  std::string GetProjectAuthor() override { return FAuthor; }
  std::string GetProjectNotes() override { return FNotes; }
  void SetProjectAuthor(const std::string& value) override { FAuthor = value; }
  void SetProjectNotes(const std::string& value) override { FNotes = value; }
  std::string GetProjectID() override { return FProjectID; }
  void SetProjectID(const std::string& value) override;  // an empty one changes nothing
  TCryptoAlgorithm GetCryptoAlgorithm() override { return FCryptoAlgorithm; }
  void SetCryptoAlgorithm(TCryptoAlgorithm value) override;
  void ReloadAllCustomActionsFromPackageDefs() override;
  bool GetProjectHasActions() override;
  void ResetBuildStatus() override;
  std::shared_ptr<TMwActionValidateErrorList> ValidateProject(const PApplicationInstance& instance) override;
  std::shared_ptr<TMwActionValidateErrorList> ValidateSelectedActions(const PApplicationInstance& instance,
                                                                      const std::vector<std::shared_ptr<TMwAction>>& selectedActions,
                                                                      bool includeChildActions) override;
  void ResetProjectObjects() override { FObjects->ResetObjects(); }
  void ResetLocalVariables() override;
  std::shared_ptr<TMwAction> FindActionByOriginalID(const std::string& originalID) override;
  void AddRuntimeDefinedVariable(const std::string& name, TVariableType type, const std::string& formatString,
                                 const std::string& defaultValue, bool makeEnv, bool isMacro, bool isPersistent) override;
  void AddRuntimeDefinedVariable(const PVariable& variable) override { FRuntimeDefinedVariables->AddVariable(variable); }

  std::shared_ptr<TActionBreakPointList> GetBreakPoints() override { return DebuggingInfo().GetBreakpoints(); }
  void LoadBreakPoints() override { DebuggingInfo().Load(); }
  void SaveBreakPoints() override { DebuggingInfo().Save(); }
  TMwProjectInfo& GetInfo() override { return FInfo; }
  TVariant FindExpressionObject(std::string_view name) override;
  void SaveProjectInfo() override { FInfo.Save(); }
  void LoadProjectInfo(bool attemptToUpgrade) override { FInfo.Load(attemptToUpgrade); }
  std::string GetProjectInfoFilename() override { return FInfo.GetProjectInfoFilename(); }

 private:
  int GetCryptoLevel() const { return int(FCryptoAlgorithm); }
  void SetCryptoLevel(int value) { FCryptoAlgorithm = value == 1 ? TCryptoAlgorithm::AES256 : TCryptoAlgorithm::Blowfish; }
  TProjectDebuggingInfo& DebuggingInfo();
  using TFileState = std::optional<std::pair<std::filesystem::file_time_type, uintmax_t>>;
  TFileState StateOfFile() const;
  std::vector<PTarget> Targets() const;
  std::vector<std::string> MakeIDsUnique(bool isLoading);

  std::shared_ptr<TTargetCollection> FActionLists;
  PVariableNameSpace FVariables, FRuntimeDefinedVariables, FVariablesBlock;  // the last: as a file held them
  std::shared_ptr<TMwProjectObjectList> FObjects;
  std::shared_ptr<TMwProjectObjectServiceImpl> FProjectObjectService;
  std::shared_ptr<TMwPropertySetServiceImpl> FPropertySetService;
  std::shared_ptr<TMwFileSetServiceImpl> FFileSetService;
  std::mutex FScriptLock;
  std::vector<std::shared_ptr<TMwProjectGlobalScript>> FGlobalScripts;
  std::string FName, FProjectID, FFileName, FAuthor, FNotes, FEncryptedEditPassword;
  TFileState FFileState;  // when it was read or saved
  TCryptoAlgorithm FCryptoAlgorithm = TCryptoAlgorithm::Blowfish;
  TMwProjectInfo FInfo;
  std::unique_ptr<TProjectDebuggingInfo> FDebuggingInfo;
  bool FModified = true, FIsIncluded = false;
  std::map<std::string, std::string> FStoredIDs;
};

}  // namespace Brantex
