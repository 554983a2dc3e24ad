#include "PlugIns/FileAndMiscPackage/MwFileAttrib.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/Strings.h"

namespace Brantex {

using enum TAttributeSetting;

bool TSetFileAttributesAction::Execute() {
  const bool others = Archive != asNone || SystemFile != asNone || Hidden != asNone;
  if (ReadOnly == asNone && !others) return FailWith(*this, {"No attributes were specified to change."});
  if (others) LogWarning("Only the read only attribute can be changed, the others stay as they are.");
  const bool result = UseFileSet ? ExecuteFileSet() : ExecuteFileSpec();
  if (IsStopSignalled()) return false;
  if (result) LogSuccess("Attributes for files successfully changed");
  return result;
}

bool TSetFileAttributesAction::ExecuteFileSet() {
  auto files = FilesOfFileSet(*this, FileSetName);
  if (!files) throw EFileAttributeException("FileSet " + Quoted(FileSetName) + " not found.");
  LogInfo("Using FileSet: " + FileSetName);
  return InGroup([&] {
    for (const std::string& file : *files) {
      if (IsStopSignalled()) return;
      if (FileOps::Exists(file)) ProcessFile(file);
    }
  });
}

bool TSetFileAttributesAction::ExecuteFileSpec() {
  std::string spec;
  try {
    spec = TPathUtils::Native(StripQuotes(ExpandExpression(FileSpec, true)));
  } catch (const Exception& e) {
    return FailWith(*this, {std::string("Error processing File Spec: ") + e.what()});
  }
  if (spec.empty()) return FailWith(*this, {"No file spec was specified."});
  LogInfo("File spec: " + spec);
  bool found = false;
  const bool changed = InGroup([&] {
    ForEachEntry(*this, spec, FileOps::Everything, {.Recurse = Recurse}, [&](const FileOps::TEntry& entry) {
      if (entry.IsFolder) return true;
      found = true;
      ProcessFile(entry.Path);
      return true;
    });
  });
  if (!changed || found) return changed;
  LogError("No files were found matching the file spec.");
  return !FailIfFileNotFound;
}

bool TSetFileAttributesAction::InGroup(const std::function<void()>& change) {
  if (LogAllFiles) StartMessageGroup("Files changed", TMessageGroupType::gtMessages);
  std::string error;
  try {
    change();
  } catch (const Exception& e) {
    error = e.what();
  }
  if (LogAllFiles) EndMessageGroup(TStatusTag::Information);
  if (!error.empty()) LogError(error);
  return error.empty();
}

void TSetFileAttributesAction::ProcessFile(const std::string& path) {
  try {
    std::error_code error;  // a link has no such mark: it is the file that it leads to
    const std::string file = FileOps::IsLink(path) ? std::filesystem::canonical(path, error).string() : path;
    if (ReadOnly != asNone) FileOps::SetReadOnly(error ? path : file, ReadOnly == asSet);
  } catch (const EOSError& e) {
    throw EFileAttributeException("Error Processing File " + path + ": " + e.what());
  }
  if (LogAllFiles) LogInfo("Processed File : " + path);
}

std::string TSetFileAttributesAction::GetFormattedDescription() {
  std::string changes;
  for (auto [name, setting] : {std::pair("ReadOnly", ReadOnly), {"Archive", Archive}, {"System", SystemFile}, {"Hidden", Hidden}}) {
    if (setting != asNone) changes += std::string(" ") + name + (setting == asSet ? ":Set" : ":Clear");
  }
  return GetActionName() + " [" + (UseFileSet ? FileSetName : FileSpec) + " -" + changes + "]";
}

bool TSetFileAttributesAction::Validate(TMwActionValidationError& error) {
  return UseFileSet ? Require(error, FileSetName, "File Set", "The file set has not been set")
                    : Require(error, FileSpec, "File Spec", "The file spec has not been set");
}

void TSetFileAttributesAction::GetPropertyAlias(TStrings& list) {
  TMwAction::GetPropertyAlias(list);
  AddLines(list, {"[Attributes]", "ReadOnly=Read Only", "SystemFile=System File", "Archive=Archive", "Hidden=Hidden File",
                  "Recurse=Recurse Directories", "FileSpec=File Specification", "FailIfFileNotFound=Fail if file not found", "[Logging]",
                  "LogAllFiles=Log All Files"});
}

void TSetFileAttributesAction::GetPropertyHelp(TStrings& list) {
  TMwAction::GetPropertyHelp(list);
  AddLines(list, {"ReadOnly=Determines what to do to the Read Only flag", "SystemFile=Determines what to do to the System File flag",
                  "Archive=Determines what to do to the Archive flag", "Hidden=Determines what to do to the Hidden flag",
                  "Recurse=Recurse Sub Directories", "LogAllFiles=Log All Files processed to the output panel.",
                  "FileSpec=The file specification of the files to process. Wildcards (*, ?) may be used",
                  "FailIfFileNotFound=If no files are found specified by the file spec then the action will fail"});
}

const TClass& TSetFileAttributesAction::Class() {
  using T = TSetFileAttributesAction;
  static const TClass& info = Describe<T, TMwAction>("TSetFileAttributesAction")
      .StoredAs("tsetfileattributesaction")
      .Published<&T::FileSpec>("FileSpec")
      .Published<&T::FileSetName>("FileSetName")
      .Published<&T::Recurse>("Recurse")
      .Published<&T::LogAllFiles>("LogAllFiles")
      .Published<&T::FailIfFileNotFound>("FailIfFileNotFound")
      .Published<&T::UseFileSet>("UseFileSet")
      .Published<&T::ReadOnly>("ReadOnly")
      .Published<&T::Archive>("Archive")
      .Published<&T::SystemFile>("SystemFile")
      .Published<&T::Hidden>("Hidden");
  return info;
}

}  // namespace Brantex
