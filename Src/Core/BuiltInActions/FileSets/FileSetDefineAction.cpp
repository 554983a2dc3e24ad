#include "Core/BuiltInActions/FileSets/FileSetDefineAction.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/Helpers.h"
#include "Core/BuiltInActions/FileSets/FileSetBaseAction.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

bool TMwFileSetDefineAction::Validate(TMwActionValidationError& error) {
  const auto files = GetFileSet();
  if (!files) return true;
  bool isValid = Require(error, files->GetBaseDirectory(), "BaseDirectory", "The folder of the files has not been set");
  for (const char* list : {"PatternList", "ExcludePatternList"}) {
    const auto patterns = files->ClassType().FindProperty(list)->Get(*files).ToObject<TMwFileSetPatternList>();
    const bool isBlank = std::ranges::any_of(patterns->Items(), [](const auto& pattern) { return Text::IsBlank(pattern->Item); });
    isValid &= Require(error, isBlank ? "" : "all", list, "A row has no pattern");
  }
  return isValid;
}

bool TMwFileSetDefineAction::Execute() {
  DefineObject();
  const std::string& name = GetObjectName();
  const std::shared_ptr<TMwFileSetObject> files = GetFileSet();
  const char* error = name.empty()                  ? "File set name is blank"
                      : !files                      ? "File set object is nil - have you set the file set name?"
                      : name.find(' ') != name.npos ? "File Set names cannot contain spaces."
                                                    : nullptr;
  if (error) {
    LogError(error);
    return false;
  }
  // Another branch may be reading the list.
  const TAcquiredObject<TMwFileSetObject> held(GetProjectObjectService(), name, TMwFileSetObject::kCategory);
  try {
    files->RefreshFileSet(*this);
    KeepAsDefined(*this, *files);
  } catch (const Exception& e) {
    LogError("Failed to define file set:");
    LogError(e.Message());
    return false;
  }
  for (const std::string& doubt : GetDoubts()) ActionLog().WarnOnce(doubt, doubt);
  if (!IsEnding()) LogFiles(*files);
  if (IsEnding()) {
    LogError("Stop Requested");
    return false;
  }
  if (FailIfNoFiles && files->GetCount() == 0) {
    LogError("Unable to define fileset, no files found.");
    return false;
  }
  files->GetTotalSize();  // the sizes hold from now on, also when the files change or go
  LogSorting(*files);
  LogSuccess("FileSet " + name + " defined.");
  return true;
}

void TMwFileSetDefineAction::LogFiles(const TMwFileSetObject& files) {
  constexpr int kMostLines = 250001;  // of one message
  if (files.GetCount() == 0) return LogInfo("No files found");
  StartMessageGroup("Found " + std::to_string(files.GetCount()) + " files", TMessageGroupType::gtMessages);
  std::string lines;
  for (int i = 0; i < files.GetCount() && !IsEnding(); ++i) {
    lines.append(lines.empty() ? "" : "\r\n").append(files.GetFileList()[size_t(i)]);
    if (IncludeDateSizeInLog)
      lines.append(", Size:").append(std::to_string(files.GetFileSize(i))).append(", Date:").append(DateTimeToStr(files.GetFileDate(i)));
    if ((i + 1) % kMostLines == 0 || i + 1 == files.GetCount()) LogInfo(std::exchange(lines, {}));
  }
  EndMessageGroup(TStatusTag::Information);
}

void TMwFileSetDefineAction::LogSorting(const TMwFileSetObject& files) {
  constexpr const char* texts[] = {"", "Files naturally sorted by name", "Files ASCII sorted by name", "Files sorted by size",
                                   "Files sorted by date"};
  if (files.SortBy != TFileSetSorting::fsNone)
    LogInfo(std::string(texts[size_t(files.SortBy)]) + (files.SortAscending ? "" : " (Descending)"));
}

void TMwFileSetDefineAction::Terminate() {
  TObjectDefineAction::Terminate();
  SignalStop();
}

void TMwFileSetDefineAction::SetBaseDirectory(const std::string& value) {
  if (!GetFileSet() && GetObjectStates().Has(TObjectState::osReading))
    AddChildObject(New<TMwFileSetObject>());  // of a file written by hand
  if (auto files = GetFileSet()) files->SetBaseDirectory(value);
}

void TMwFileSetDefineAction::AddChildObject(const TSerializable& child) {
  const std::string folder = GetBaseDirectory();  // somebody wrote it above the set and not in it
  TObjectDefineAction::AddChildObject(child);
  if (auto files = GetFileSet(); files && files->GetBaseDirectory().empty() && !folder.empty()) files->SetBaseDirectory(folder);
}

std::vector<std::string> TMwFileSetDefineAction::GetDoubts() const {
  const auto files = GetFileSet();
  if (!files) return {};
  std::vector<std::string> doubts;
  if (files->GetPatternList()->GetCount() == 0)
    doubts.push_back("A file set without patterns is empty: the pattern * takes the files of its folder");
  const std::string read = files->GetExpandedBaseDirectory(), folder = FileOps::AsFolder(read.empty() ? files->GetBaseDirectory() : read);
  for (const auto& filter : files->GetFilterList()->Items()) {
    if (const std::string doubt = filter->GetDoubt(folder); !doubt.empty()) doubts.push_back(doubt);
  }
  return doubts;
}

// ---- What editors and files see of it --------------------------------------------------------------------------------------------------

bool TMwFileSetDefineAction::ShowInCodeCompleteEx(const std::string& typeName, const std::string& propertyName) {
  return !Text::Same(propertyName, "FileSetObject") && !Text::Same(propertyName, "FileSet");
}

// clang-format off
const TClass& TMwFileSetDefineAction::Class() {
  using T = TMwFileSetDefineAction;
  static const TClass& info = Describe<T, TObjectDefineAction>("TMwFileSetDefineAction").Deletes()
      .Title("FileSet define", "File Set Exclude Include Pattern Old Older Newer Age").HelpPage(6230, "FileSets.html")
      .StoredAs("action.fileset.define")
      .Summary("Names a set of files by patterns and filters, for the actions that follow.")
      .Sample(R"(action.fileset.define
begin
  filesetname = MyFiles
  fileset
  begin
    basedirectory = "%PROJECTDIR%"
    sortby = fsDate
    fileset.patternlist
    begin
      name = PATTERNLIST
      fileset.pattern
      begin
        item = *.txt
        recurse = true
      end
    end
    fileset.patternlist
    begin
      name = EXCLUDEPATTERNLIST
      fileset.pattern
      begin
        item = old
      end
    end
    fileset.filterlist
    begin
      fileset.filter.date
      begin
        thedatetimeasstr = "2026-01-31"
        when = swBefore
      end
    end
  end
end)")
      .Published<&T::GetFileSet>("FileSetObject")
      .Published<&T::IncludeDateSizeInLog>("IncludeDateSizeInLog").Help("Whether the log shows the date and size of each file")
      .Published<&T::GetFileSet>("FileSet").Hidden()
      .Published<&T::GetObjectName, &T::SetObjectName>("FileSetName").Caption("FileSet Name")
          .Help("The name of the file set.  Use this name in other actions that refer to the file set")
      .Published<&T::FailIfNoFiles>("FailIfNoFiles").Caption("Fail if no files found")
          .Help("Fail the action if no files found that match the patterns and filters when the action runs")
      .Published<&T::GetBaseDirectory, &T::SetBaseDirectory>("BaseDirectory").Names<TFolderName>().NotStored().Caption("Base Directory")
          .Help("The folder in which the patterns begin");
  return info;
}

}  // namespace Brantex
