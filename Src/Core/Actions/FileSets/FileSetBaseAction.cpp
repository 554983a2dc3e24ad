#include "Core/Actions/FileSets/FileSetBaseAction.h"

namespace Brantex {

bool TFileSetBaseAction::Execute() {
  if (FileSetName.empty()) {
    LogError("File set name is not set");
    return false;
  }
  TAquiredObject<IMwFileSet> fileSet(GetProjectObjectService(), FileSetName, "FileSetObject");
  if (!fileSet) {
    LogError("File set object not found: " + FileSetName);
    return false;
  }
  LogInfo("Using FileSet: " + FileSetName);
  try {
    return DoFileSetOperation(*fileSet.Get());
  } catch (const Exception& e) {
    LogError("File set operation failed:");
    LogError(e.Message());
    return false;
  }
}

bool TMwFileSetToVariableAction::DoFileSetOperation(IMwFileSet& fileSet) {
  const bool hasOwnSeparator = !UseDefaultSeparator && SeparatorType == TFileSetSepType::spOther;
  std::string separator;
  if (hasOwnSeparator && !TryExpandExpression("Separator", SeparatorChar, separator, true)) return false;
  if (MwVariable.empty()) {
    LogError("Error: Variable not set");
    return false;
  }
  LogInfo("Setting variable: " + MwVariable);
  WarnIfUndefined(MwVariable);
  const TFileSetQuoteType quote = UseDefaultQuote ? fileSet.GetOutputQuoting() : QuoteType;
  SetVariable(MwVariable,
                     hasOwnSeparator ? fileSet.GetFileListAsString(quote, separator)
                                     : fileSet.GetFileListAsString(quote, UseDefaultSeparator ? fileSet.GetOutputSeparator() : SeparatorType));
  LogSuccess("Success");
  return true;
}

bool TMwFileSetLogFilesAction::DoFileSetOperation(IMwFileSet& fileSet) {
  LogInfo(Text::Join(fileSet.GetFileList(), "\r\n"));
  LogSuccess("Logged " + std::to_string(fileSet.GetCount()) + " files");
  return true;
}

bool TMwFileSetRefreshAction::DoFileSetOperation(IMwFileSet& fileSet) {
  try {
    fileSet.RefreshFileSet(*this);
  } catch (const Exception& e) {
    LogError("Failed to refresh FileSet: " + e.Message());
    return false;
  }
  LogInfo("Files found: " + std::to_string(fileSet.GetCount()));
  LogSuccess("FileSet " + FileSetName + " refreshed");
  return true;
}

// ---- What files see of them ------------------------------------------------------------------------------------------------------------

const TClass& TFileSetBaseAction::Class() {
  static const TClass& info = Describe<TFileSetBaseAction, TMwAction>("TFileSetBaseAction")
      .Abstract()
      .Published<&TFileSetBaseAction::FileSetName>("FileSetName");
  return info;
}

const TClass& TMwFileSetToVariableAction::Class() {
  using T = TMwFileSetToVariableAction;
  static const TClass& info = Describe<T, TFileSetBaseAction>("TMwFileSetToVariableAction")
      .StoredAs("action.fileset.tovariable")
      .Published<&T::MwVariable>("MwVariable")
      .Published<&T::QuoteType>("QuoteType")
      .Published<&T::UseDefaultQuote>("UseDefaultQuote")
      .Published<&T::SeparatorType>("SeparatorType")
      .Published<&T::SeparatorChar>("SeparatorChar")
      .Published<&T::UseDefaultSeparator>("UseDefaultSeparator");
  return info;
}

const TClass& TMwFileSetLogFilesAction::Class() {
  static const TClass& info = Describe<TMwFileSetLogFilesAction, TFileSetBaseAction>("TMwFileSetLogFilesAction")
      .StoredAs("action.fileset.logfiles");
  return info;
}

const TClass& TMwFileSetRefreshAction::Class() {
  static const TClass& info = Describe<TMwFileSetRefreshAction, TFileSetBaseAction>("TMwFileSetRefreshAction")
      .StoredAs("action.fileset.refresh");
  return info;
}

}  // namespace Brantex
