#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "PlugIns/FileAndMiscPackage/CopyProgram.h"

namespace Brantex {

enum TMwXCopyMode { mdNormal, mdRecursive, mdTest, mdDirStructure };
CORVANE_ENUM(TMwXCopyMode, "mdNormal: Normal file/directory copy mode", "mdRecursive: Recursive file/directory copy mode",
             "mdTest: Test mode (displays files that would be copied)", "mdDirStructure: Create directory structure (does not copy files)")
enum TMwXCopyLogMode { logNormal, logQuiet, logVerbose };
CORVANE_ENUM(TMwXCopyLogMode, "logNormal: Each file", "logQuiet: Only their number", "logVerbose: Each file and where it goes")

// Makes a command line for xcopy of its settings.
class TMwXCopyAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwXCopyAction)
  TMwXCopyAction();
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;
  std::vector<std::string> GetDoubts() const override;
  void Loaded() override;

  TDateTime GetChangedAfterDate() const { return FChangedAfter; }
  void SetChangedAfterDate(TDateTime value) { FChangedAfter = value, FHasDate = true; }
  bool HasChangedAfterDate() const { return FHasDate || CopyFilesChangedAfter; }

  TFileName Source;
  TFolderName Destination;
  std::shared_ptr<TStrings> ExcludeFiles = New<TStrings>();  // parts of paths
  TMwXCopyMode XCopyMode = mdNormal;
  TMwXCopyLogMode XCopyLogMode = logNormal;
  bool OnlyArchiveFiles = false, TurnOffArchiveBit = false, CopyHiddenAndSys = false, OverwriteReadOnly = false, CopyAttributes = false;
  bool OnlyFilesThatAlreadyExist = false, CopyUsingShortNames = false, CopyNetworkedFiles = false, CopyNewerFiles = false;
  bool CopyFilesChangedAfter = false, Verify = false, IgnoreErrors = false;
  bool CopyOwnershipAndACL = false, CopyFileAuditSettings = false, CopyEncryptedIfNotSupportedInDest = false, CopyEmptyDirectories = false;

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool GetCommandLine(TCommandLine& builder) override;
  void OnStdOutData(TMwProcess&, const std::string& text) override { LogCopyProgram(*this, text); }

 private:
  bool AddExcludeFile(TCommandLine& builder);
  std::string FindList(const std::string& text);
  TDateTime FChangedAfter;  // today
  bool FHasDate = false, FLacksDate = false;
  std::string FExcludeFile;  // of the current run
};

}  // namespace Brantex
