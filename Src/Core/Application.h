#pragma once
#include "Core/Interfaces.h"
#include "Core/Logging/Archive.h"
#include "Core/Project/Info.h"
#include "Platform/Strings.h"

namespace Brantex {

// One open project and what belongs to it while it is open: the channels of its runs, its variables below clones of the system's and the
// environment's, its log and its side files. Used by the host's thread; a run reads it from others.
class TMwApplication : public TObject, public IMwApplicationInstance {
 public:
  explicit TMwApplication(bool useLogFile) : FMayUseLogFile(useLogFile), FUseLogFile(useLogFile) {}
  ~TMwApplication() override;

  bool GetModified() override { return FProject && FProject->GetModified(); }
  void SetModified(bool value) override;
  PProject GetProject() override { return FProject; }
  std::shared_ptr<IMwLogArchive> GetLogFile() override { return FLogFile; }
  bool LoadProject(const std::string& fileName, TProjectLogMode loadLog, const PApplicationInstance& parent, bool hookNamespace,
                   const TDBProgressCallback& progress) override;
  void LoadProjectText(const std::string& text, const std::string& fileName, TProjectLogMode loadLog) override;
  bool SaveProject(const std::string& fileName, bool attachToNewProject) override;
  void SaveProjectInfo() override;
  void LoadProjectInfo() override;
  void NewProject() override;
  void CloseProject() override;
  std::string GetProjectFileName() override { return FFileName; }
  void SetProjectFileName(const std::string& value) override { FFileName = value; }
  std::shared_ptr<TStrings> GetWatchList() override { return FWatchList; }
  void LoadWatchList() override { FProject->GetInfo().GetWatchesList(*FWatchList); }
  void SaveWatchList() override { FProject->GetInfo().SetWatchesList(*FWatchList); }
  TProjectFileVersion GetProjectFileVersion() override;
  std::shared_ptr<IMwLogReceiver> GetLogReceiver() override { return FLogReceiver; }
  void SetLogReceiver(const std::shared_ptr<IMwLogReceiver>& value) override { FLogReceiver = value; }
  std::shared_ptr<IMessageChannel> GetActionMessageChannel() override { return FActionMessageChannel; }
  std::shared_ptr<IMessageChannel> GetVariableMessageChannel() override { return FVariableMessageChannel; }
  PVariableNameSpace GetVariableNameSpace() override { return FProject ? FProject->GetVariables() : FApplicationVariables; }
  bool GetIsConsole() override { return GetIsConsoleProcess(); }
  bool GetIsInteractive() override { return FIsInteractive; }
  void SetIsInteractive(bool value) override { FIsInteractive = value; }
  bool GetProjectIsReadOnly() override { return FProjectIsReadOnly; }
  bool GetLogIsReadOnly() override { return FLogIsReadOnly; }
  std::shared_ptr<TMwBuildHistoryCollection> GetBuildHistoryCollection() override { return FBuildHistory; }
  bool ExportCurrentLog(const TLogExportSettings& settings) override;
  bool ExportTargetLog(const std::string& targetID, const TLogExportSettings& settings) override;
  bool ExportActionLog(const std::string& actionID, bool recursive, const TLogExportSettings& settings) override;
  std::string ExportProjectAsXML(bool includeEnvironmentVariables, bool includeSystemVariables) override;
  bool GetDisableSaveLogtoArchive() override { return FDisableSaveLogtoArchive; }
  void SetDisableSaveLogtoArchive(bool value) override { FDisableSaveLogtoArchive = value; }
  void ResetVariables() override;
  void ResetNonProxyVariables() override;
  void SetNeedsAllTypes(bool value) override { FNeedsAllTypes = value; }
  bool GetProjectLoaded() override { return FProjectLoaded; }
  std::vector<PProjectObject> GetObjectList(const std::string& category) override;
  PProjectObject GetRegisteredObject(const std::string& name, const std::string& category) override;
  std::string GetEntryActionListID() override { return FEntryActionListID; }
  void SetEntryActionListID(const std::string& value) override { FEntryActionListID = value; }
  void SetParentApplication(const PApplicationInstance& parent, bool hookNamespace) override;
  PApplicationInstance GetParent() override { return FParent; }
  std::string ExpandExpression(const std::string& value, const PVariableNameSpace& variableNameSpace, bool raiseExceptions) override;
  void ReloadSystemVariables() override;

  std::string GetLogFileName(TProjectFileVersion version, TProjectLogMode mode);

 private:
  void UseProject(const std::string& fileName, const PApplicationInstance& parent, bool hookNamespace);
  void RemoveUndefinedActions(TMwAction& parent);
  void MakeStandAlone();
  void MakeIncluded(const PVariableNameSpace& parentNamespace, bool hookNamespace);
  void SetupVariableNameSpaces(const PVariableNameSpace& parentNamespace);
  void DetachNameSpaces();
  void SetProjectApplicationVars(const std::string& fileName);
  void SetApplicationVariable(const char* name, const std::string& value);
  void OpenProjectLog(TProjectLogMode loadLog, bool isOldProject, const TDBProgressCallback& progress);
  void OpenLogFile(const std::string& fileName, const TDBProgressCallback& progress);
  void MakeProjectLog(const std::string& fileName);
  void OpenNewTemporaryLogFile();
  void DeleteTemporaryLogFile();
  std::string GetConfiguredLogFolder();
  void MoveLog(const std::string& fileName);
  std::string GetCurrentBuildID();
  bool ExportLog(const TLogExportSettings& settings, const TLogWriter& write);
  void ReadSideFiles(bool attemptToUpgrade);
  void LoadSideFiles(bool attemptToUpgrade);
  void SaveSideFiles();
  void ForEachAction(const std::function<void(TMwAction&)>& call);
  TVariableExpanderFunc Expander();
  TVariableScopes KeptByReset() const {
    return FParent ? TVariableScopes{TVariableScope::vtEnvironment} : TVariableScopes();
  }  // it is its host's, too

  PApplicationInstance FParent;
  PProject FProject;
  std::shared_ptr<IMwLogArchive> FLogFile;
  std::shared_ptr<IMwLogReceiver> FLogReceiver;
  std::shared_ptr<TMwBuildHistoryCollection> FBuildHistory;
  std::shared_ptr<IMessageChannel> FActionMessageChannel, FVariableMessageChannel;
  bool FOwnChannels = false;
  PVariableNameSpace FEnvironmentVariables, FApplicationVariables;
  std::string FFileName, FTmpFile, FEntryActionListID;
  std::shared_ptr<TStrings> FWatchList = New<TStrings>();
  const bool FMayUseLogFile;
  bool FUseLogFile, FUseTemporaryLogFile = false, FDisableSaveLogtoArchive = false, FLogIsReadOnly = false;
  bool FIsInteractive = false, FProjectIsReadOnly = false, FSaving = false, FProjectLoaded = false;
  bool FIsLarge = false;  // the project, whose objects take far more than its file
  bool FNeedsAllTypes = false;
};

}  // namespace Brantex
