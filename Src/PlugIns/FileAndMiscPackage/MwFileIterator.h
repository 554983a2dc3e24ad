#pragma once
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/FileSpec.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

class IMwFileSet;

// Runs its child actions once for each file or folder that a specification or a file set names. A file set may be evaluated again after
// each pass: what has gone is left out then, and what is new comes last.
class TFileIterator : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TFileIterator)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  int GetFileCount() const { return int(FFiles.size()); }
  int GetFileIndex() const { return GetCurrentIteration() - 1; }
  bool GetRecurse() const { return FRecurse; }
  void SetRecurse(bool value);
  bool GetIncludeFilePath() const { return FIncludeFilePath; }
  void SetIncludeFilePath(bool value);
  bool GetIncludeRelativePath() const { return FIncludeRelativePath; }
  void SetIncludeRelativePath(bool value);
  // How older projects say it.
  bool GetDirectoriesOnly() const { return IncludedAttributes == TIncludedAttributes::DirectoriesOnly; }
  void SetDirectoriesOnly(bool value) {
    IncludedAttributes = value ? TIncludedAttributes::DirectoriesOnly : TIncludedAttributes::FilesOnly;
  }

  TFileName FileSpec;
  bool FindAnyFile = false;  // hidden ones too
  TIncludedAttributes IncludedAttributes = TIncludedAttributes::FilesAndDirectories;
  bool StrictExtensionMatch = false;
  bool UseFileSet = false;
  TFileSetName FileSetName;
  bool FileSetRefreshAfterEach = false;
  TSaid<bool> FileSetRefreshBefore = true;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;
  TOrigin GetValueOrigin() override { return TOrigin::FileName; }
  void AfterEachIteration() override;
  void AfterLastIteration() override;

 private:
  bool FindFiles(const TFileSpec& spec);
  bool IsWanted(const FileOps::TEntry& entry, const std::string& extension) const;
  FileOps::TIncluded Included() const;
  std::vector<std::string> ReadFileSet(bool refresh, bool isAsked);
  std::string EntryForm(const std::string& file, const std::string& baseFolder) const;
  void MergeFileSet();
  void LogFiles();

  bool FRecurse = false, FIncludeFilePath = true, FIncludeRelativePath = false;
  std::vector<std::string> FFiles;
};

}  // namespace Brantex
