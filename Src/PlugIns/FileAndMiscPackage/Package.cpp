#include "PlugIns/FileAndMiscPackage/Package.h"

#include "Core/Actions/Service.h"
#include "Core/Packages/LoadContext.h"

namespace Brantex {
namespace {

struct TActionTypeRow {
  const char *Category, *ActionClass, *Icon;
  const char* Pages;  // of the editor, in the order of their tabs
};

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    {"Files & Directories", "TFileExistsAction", "HCHECKFILE", "TCheckFileFrame"},
    {"Files & Directories", "TCreateDirectoryAction", "HCREATE_DIR", "TCreateDirectoryFrame"},
    {"Files & Directories", "TDeleteDirectoryAction", "HDELETE_DIR", "TDeleteDirFrame"},
    {"Files & Directories", "TMwMoveDirectoryAction", "HMOVEDIR", "TMoveDirectoryFrame"},
    {"Files & Directories", "TCleanDirectoryAction", "HDELETE_DIR", "TCleanDirectoryFrame"},
    {"Files & Directories", "TDeleteFilesAction", "HDELETE_FILE", "TDeleteFilesFrame"},
    {"Files & Directories", "TCopyFilesAction", "HCOPYFILES", "TCopyFrame"},
    {"Files & Directories", "TMoveFilesAction", "HMOVEFILES", "TCopyFrame"},
    {"Files & Directories", "TSetFileAttributesAction", "HSETFILEATTRIB", "TFileAttributeFrame"},
    {"Iterators", "TFileIterator", "HFILEITERATOR", "TFileIteratorFrame"},
    {"Iterators", "TFolderIterator", "FOLDERITERATOR", "TFolderIteratorFrame"},
    {"Registry & Ini", "TReadIniFileAction", "HREADINI", "TReadIniFrame"},
    {"Registry & Ini", "TWriteIniFileAction", "HWRITEINI", "TWriteIniFrame"},
    {"Registry & Ini", "TEraseIniFileSectionAction", "HWRITEINI", "TWriteIniFrame"},
    {"Misc", "TMwScriptAction", "SCRIPTACTION", ""},
    {"Files & Directories", "TTouchFilesAction", "HTOUCHFILES", "TTouchFrame"},
    {"Windows OS", "TRunProgramAction", "HEXECUTEPROG", "TRunProgramFrame"},
    {"Windows OS", "TRunDosCMDAction", "HRUNDOS", "TRunDosCmdFrame TRunDOSReadme"},
    {"Files & Directories", "TConcatAction", "HCONCAT", "TConcatFilesFrame"},
    {"Disk Management", "TDiskInfoAction", "HDISKSPACE", "TDiskFreeSpaceFrame"},
    {"Misc", "TDateTimeAction", "HDATETIME", "TGetDateTimeFrame"},
    {"Misc", "TDateDiffAction", "HDATETIME", "TDateDiffActionFrame"},
    {"Registry & Ini", "TReadRegValueAction", "MWREADREG", "TReadRegistryFrame"},
    {"Registry & Ini", "TSetRegValueAction", "MWSETREG", "TReadRegistryFrame"},
    {"Registry & Ini", "TDeleteRegValueAction", "MWDELREG", "TReadRegistryFrame"},
    {"Files & Directories", "TRenameDirAction", "HRENAMEFILE", "TRenameDirFrame"},
    {"Files & Directories", "TMwCreateTextFileAction", "HCREATEFILE", "TCreateFileFrame"},
    {"Files & Directories", "TMwWriteToTextFileAction", "WRITETOTEXTFILE", "TWriteToTextFileFrame"},
    {"Files & Directories", "TMwGetFileSizeAction", "FILESIZE", "TGetFileSizeFrame"},
    {"Windows OS", "TMwIfCOMClassRegistered", "HIFCOMREG", "TMwIfCOMClassRegFrame"},
    {"Files & Directories", "TMwXCopyAction", "HXCOPY", "TXCopyMainFrame TXCopyOptionsFrame TXCopyAttribFrame TMwXcopyExcludeFilesFrame"},
    {"Files & Directories", "TMwRobocopyCopyAction", "ROBOCOPYICON",
     "TRobocopyMainFrame TRobocopyCopyOptionsFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame "
     "TMwRobocopyExcludeFilesFrame TMwRobocopyExcludeDirFrame TRobocopyLogOptionsFrame"},
    {"Files & Directories", "TMwRobocopyJobAction", "ROBOCOPYJOB", "TRobocopyMainFrame TRobocopyJobsFrame TRobocopyLogOptionsFrame"},
    {"Files & Directories", "TMwRobocopyMoveAction", "ROBOCOPYMOVE",
     "TRobocopyMainFrame TRobocopyMoveOptionsFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame "
     "TMwRobocopyExcludeFilesFrame TMwRobocopyExcludeDirFrame TRobocopyLogOptionsFrame"},
    {"Files & Directories", "TMwRobocopyMirrorAction", "ROBOCOPYMIRROR",
     "TRobocopyMainFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame TMwRobocopyExcludeFilesFrame "
     "TMwRobocopyExcludeDirFrame TRobocopyMirrorOptionsFrame TRobocopyLogOptionsFrame"},
    {"Files & Directories", "TMwReadTextFileAction", "READTEXTFILE", "TReadFileFrame"},
    {"Iterators", "TReadTextFileIterator", "READTEXTFILEITERATOR", "TReadTextFileIteratorFrame"},
    {"Iterators", "TIniFileIterator", "INIFILEITERATOR", "TIniFileIteratorFrame"},
    {"Files & Directories", "TMwExtractFileVerInfoAction", "EXTRACTFILEINFO", "TExtractFileVersionInfoFrame"},
    {"Iterators", "TMwListIterator", "LISTITERATOR", "TListIteratorFrame TListIteratorSeparatorFrame"},
    {"Files & Directories", "TMwFileCRCAction", "CRC32", "TFileCRCFrame"},
    {"Files & Directories", "TMwFileMD5Action", "MD5", "TFileMD5Frame"},
    {"Files & Directories", "TFileHashAction", "FILEHASH", "TGetFileHashFrame"},
    {"Windows OS", "TMwShellExecute", "HSHELLEXECUTE", "TMwShellExecuteFrame"},
    {"Files & Directories", "TTextReplaceAction", "TEXTREPLACE", "TfrmTextReplace"},
    {"Variables", "TMwVariablesSaveAction", "SAVEVARTOINI", "TVariablesSaveLoadForm TVariablesSaveOptionsFrame"},
    {"Variables", "TMwVariablesLoadAction", "LOADVARFROMINI", "TVariablesSaveLoadForm TVariablesLoadOptionsFrame"},
    {"Misc", "TMwTextFindAction", "TEXTFIND", "TTextFindFrame TTextFindReplaceFrame TTextFindBehaviourFrame"},
    {"Files & Directories", "TMwFileCompareAction", "FILECOMPARE", "TFileCompareFrame"},
    {"Variables", "TMwLogVariablesAction", "LOGVARIABLEVALS", "TLogVarFrame"},
    {"Windows OS", "TMwCloseProcessAction", "CLOSEPROCESS", "TCloseProcessFrame"},
    {"File Sets", "TMwFileSetCopyMoveAction", "FILESETCOPY", "TFileSetCopyMoveFrame"},
    {"Variables", "TMwReplaceVariablesAction", "REPLACEVARS", "TReplaceVariablesFrame"},
    {"Misc", "TMwRandomNumberAction", "FILESIZE", "TRandomFrame"},
    {"Misc", "TMwSortAction", "HSORT", "TSortFrame"},
    {"Misc", "TMwTextGetLineAction", "HSORT", "TMwTextGetLineFrame"},
    {"Misc", "TMwImagesAction", "IMAGEACTION", "TImagesFilesFrame TImagesOutputFrame TImagesRotateFrame TImagesResizeFrame"},
    {"Misc", "TMwJPEGLosslessTransformAction", "IMAGEACTION", "TJPEGLosslessTransformFilesFrame TJPEGLosslessTransformFrame"},
    {"Misc", "TMwMutexAction", "MUTEXACTION", "TMutexActionFrame"},
};

}  // namespace

void RegisterFilePackage(bool isIDE) {
  std::map<std::string, const TClass*> classes;
  for (auto registerPart : {RegisterFileActions, RegisterTextActions, RegisterSystemActions}) {
    for (const TClass* actionClass : registerPart()) classes[actionClass->Name] = actionClass;
  }
  for (const TActionTypeRow& row : kActionTypes) {
    auto found = classes.find(row.ActionClass);
    if (found == classes.end()) continue;
    ActionService().RegisterAction(row.Category, *found->second, row.Icon);
    if (isIDE && *row.Pages) ActionService().RegisterPropertyPages(*found->second, Text::Split(row.Pages, ' '));
  }
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterFilePackage(context.GetIsIDE()); }
