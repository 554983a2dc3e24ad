#include "PlugIns/FileAndMiscPackage/Package.h"

#include "Core/Actions/ActionTypes.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoadContext.h"
#include "Core/Scripting/Service.h"
#include "PlugIns/FileAndMiscPackage/DateDiffAction.h"
#include "PlugIns/FileAndMiscPackage/FRunProg.h"
#include "PlugIns/FileAndMiscPackage/FileChecksumActions.h"
#include "PlugIns/FileAndMiscPackage/FileHashAction.h"
#include "PlugIns/FileAndMiscPackage/MwCheckFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwCleanDirectoryAction.h"
#include "PlugIns/FileAndMiscPackage/MwCloseProcessAction.h"
#include "PlugIns/FileAndMiscPackage/MwConcatFilesAction.h"
#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"
#include "PlugIns/FileAndMiscPackage/MwCreateTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwDateTimeAction.h"
#include "PlugIns/FileAndMiscPackage/MwDeleteFilesAction.h"
#include "PlugIns/FileAndMiscPackage/MwDirectoryActions.h"
#include "PlugIns/FileAndMiscPackage/MwDiskInfoAction.h"
#include "PlugIns/FileAndMiscPackage/MwExtractFileVersionInfoAction.h"
#include "PlugIns/FileAndMiscPackage/MwFileAttrib.h"
#include "PlugIns/FileAndMiscPackage/MwFileCompare.h"
#include "PlugIns/FileAndMiscPackage/MwFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwFileSetCopyMove.h"
#include "PlugIns/FileAndMiscPackage/MwFolderIterator.h"
#include "PlugIns/FileAndMiscPackage/MwGetFileSizeAction.h"
#include "PlugIns/FileAndMiscPackage/MwIFCOMClassRegistered.h"
#include "PlugIns/FileAndMiscPackage/MwImageAction.h"
#include "PlugIns/FileAndMiscPackage/MwIniFile.h"
#include "PlugIns/FileAndMiscPackage/MwIniFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwJPEGLosslessTransformAction.h"
#include "PlugIns/FileAndMiscPackage/MwListIterator.h"
#include "PlugIns/FileAndMiscPackage/MwLogVariableValues.h"
#include "PlugIns/FileAndMiscPackage/MwMutexAction.h"
#include "PlugIns/FileAndMiscPackage/MwRandomNumberAction.h"
#include "PlugIns/FileAndMiscPackage/MwReadTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwReadTextFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwRegAction.h"
#include "PlugIns/FileAndMiscPackage/MwRenameActions.h"
#include "PlugIns/FileAndMiscPackage/MwReplaceVariablesAction.h"
#include "PlugIns/FileAndMiscPackage/MwRobocopyAction.h"
#include "PlugIns/FileAndMiscPackage/MwRobocopyOptions.h"
#include "PlugIns/FileAndMiscPackage/MwRunScriptAction.h"
#include "PlugIns/FileAndMiscPackage/MwShellExecute.h"
#include "PlugIns/FileAndMiscPackage/MwSortAction.h"
#include "PlugIns/FileAndMiscPackage/MwTextFind.h"
#include "PlugIns/FileAndMiscPackage/MwTextGetLineAction.h"
#include "PlugIns/FileAndMiscPackage/MwTextReplaceAction.h"
#include "PlugIns/FileAndMiscPackage/MwTouchFile.h"
#include "PlugIns/FileAndMiscPackage/MwVariablesSaveLoadAction.h"
#include "PlugIns/FileAndMiscPackage/MwWriteToTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwXcopyAction.h"

namespace Brantex {

// Lists of action types show this order.
static const TActionTypeRow kActionTypes[] = {
    Row<TFileExistsAction>("Files & Directories", "HCHECKFILE", "TCheckFileFrame"),
    Row<TCreateDirectoryAction>("Files & Directories", "HCREATE_DIR", "TCreateDirectoryFrame"),
    Row<TDeleteDirectoryAction>("Files & Directories", "HDELETE_DIR", "TDeleteDirFrame"),
    Row<TMwMoveDirectoryAction>("Files & Directories", "HMOVEDIR", "TMoveDirectoryFrame"),
    Row<TCleanDirectoryAction>("Files & Directories", "HDELETE_DIR", "TCleanDirectoryFrame"),
    Row<TDeleteFilesAction>("Files & Directories", "HDELETE_FILE", "TDeleteFilesFrame"),
    Row<TCopyFilesAction>("Files & Directories", "HCOPYFILES", "TCopyFrame"),
    Row<TMoveFilesAction>("Files & Directories", "HMOVEFILES", "TCopyFrame"),
    Row<TSetFileAttributesAction>("Files & Directories", "HSETFILEATTRIB", "TFileAttributeFrame"),
    Row<TFileIterator>("Iterators", "HFILEITERATOR", "TFileIteratorFrame"),
    Row<TFolderIterator>("Iterators", "FOLDERITERATOR", "TFolderIteratorFrame"),
    Row<TReadIniFileAction>("Registry & Ini", "HREADINI", "TReadIniFrame"),
    Row<TWriteIniFileAction>("Registry & Ini", "HWRITEINI", "TWriteIniFrame"),
    Row<TEraseIniFileSectionAction>("Registry & Ini", "HWRITEINI", "TWriteIniFrame"),
    Row<TMwScriptAction>("Misc", "SCRIPTACTION"),
    Row<TTouchFilesAction>("Files & Directories", "HTOUCHFILES", "TTouchFrame"),
    Row<TRunProgramAction>("Windows OS", "HEXECUTEPROG", "TRunProgramFrame"),
    Row<TRunDosCMDAction>("Windows OS", "HRUNDOS", "TRunDosCmdFrame"),
    Row<TConcatAction>("Files & Directories", "HCONCAT", "TConcatFilesFrame"),
    Row<TDiskInfoAction>("Disk Management", "HDISKSPACE", "TDiskFreeSpaceFrame"),
    Row<TDateTimeAction>("Misc", "HDATETIME", "TGetDateTimeFrame"),
    Row<TDateDiffAction>("Misc", "HDATETIME", "TDateDiffActionFrame"),
    Row<TReadRegValueAction>("Registry & Ini", "MWREADREG", "TReadRegistryFrame"),
    Row<TSetRegValueAction>("Registry & Ini", "MWSETREG", "TReadRegistryFrame"),
    Row<TDeleteRegValueAction>("Registry & Ini", "MWDELREG", "TReadRegistryFrame"),
    Row<TRenameDirAction>("Files & Directories", "HRENAMEFILE", "TRenameDirFrame"),
    Row<TMwCreateTextFileAction>("Files & Directories", "HCREATEFILE", "TCreateFileFrame"),
    Row<TMwWriteToTextFileAction>("Files & Directories", "WRITETOTEXTFILE", "TWriteToTextFileFrame"),
    Row<TMwGetFileSizeAction>("Files & Directories", "FILESIZE", "TGetFileSizeFrame"),
    Row<TMwIfCOMClassRegistered>("Windows OS", "HIFCOMREG", "TMwIfCOMClassRegFrame"),
    Row<TMwXCopyAction>("Files & Directories", "HXCOPY", "TXCopyMainFrame TXCopyOptionsFrame TXCopyAttribFrame TMwXcopyExcludeFilesFrame"),
    Row<TMwRobocopyCopyAction>(
        "Files & Directories", "ROBOCOPYICON",
        "TRobocopyMainFrame TRobocopyCopyOptionsFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame "
        "TMwRobocopyExcludeFilesFrame TMwRobocopyExcludeDirFrame TRobocopyLogOptionsFrame"),
    Row<TMwRobocopyJobAction>("Files & Directories", "ROBOCOPYJOB", "TRobocopyMainFrame TRobocopyJobsFrame TRobocopyLogOptionsFrame"),
    Row<TMwRobocopyMoveAction>(
        "Files & Directories", "ROBOCOPYMOVE",
        "TRobocopyMainFrame TRobocopyMoveOptionsFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame "
        "TMwRobocopyExcludeFilesFrame TMwRobocopyExcludeDirFrame TRobocopyLogOptionsFrame"),
    Row<TMwRobocopyMirrorAction>(
        "Files & Directories", "ROBOCOPYMIRROR",
        "TRobocopyMainFrame TRobocopyIncludeFrame TRobocopyExcludeFrame TMwRobocopyIncludeFilesFrame TMwRobocopyExcludeFilesFrame "
        "TMwRobocopyExcludeDirFrame TRobocopyLogOptionsFrame"),
    Row<TMwReadTextFileAction>("Files & Directories", "READTEXTFILE", "TReadFileFrame"),
    Row<TReadTextFileIterator>("Iterators", "READTEXTFILEITERATOR", "TReadTextFileIteratorFrame"),
    Row<TIniFileIterator>("Iterators", "INIFILEITERATOR", "TIniFileIteratorFrame"),
    Row<TMwExtractFileVerInfoAction>("Files & Directories", "EXTRACTFILEINFO", "TExtractFileVersionInfoFrame"),
    Row<TMwListIterator>("Iterators", "LISTITERATOR", "TListIteratorFrame TListIteratorSeparatorFrame"),
    Row<TMwFileCRCAction>("Files & Directories", "CRC32", "TFileCRCFrame"),
    Row<TMwFileMD5Action>("Files & Directories", "MD5", "TFileMD5Frame"),
    Row<TFileHashAction>("Files & Directories", "FILEHASH", "TGetFileHashFrame"),
    Row<TMwShellExecute>("Windows OS", "HSHELLEXECUTE", "TMwShellExecuteFrame"),
    Row<TTextReplaceAction>("Files & Directories", "TEXTREPLACE", "TfrmTextReplace"),
    Row<TMwVariablesSaveAction>("Variables", "SAVEVARTOINI", "TVariablesSaveLoadForm TVariablesSaveOptionsFrame"),
    Row<TMwVariablesLoadAction>("Variables", "LOADVARFROMINI", "TVariablesSaveLoadForm TVariablesLoadOptionsFrame"),
    Row<TMwTextFindAction>("Misc", "TEXTFIND", "TTextFindFrame TTextFindReplaceFrame TTextFindBehaviourFrame"),
    Row<TMwFileCompareAction>("Files & Directories", "FILECOMPARE", "TFileCompareFrame"),
    Row<TMwLogVariablesAction>("Variables", "LOGVARIABLEVALS", "TLogVarFrame"),
    Row<TMwCloseProcessAction>("Windows OS", "CLOSEPROCESS", "TCloseProcessFrame"),
    Row<TMwFileSetCopyMoveAction>("File Sets", "FILESETCOPY", "TFileSetCopyMoveFrame"),
    Row<TMwReplaceVariablesAction>("Variables", "REPLACEVARS", "TReplaceVariablesFrame"),
    Row<TMwRandomNumberAction>("Misc", "FILESIZE", "TRandomFrame"),
    Row<TMwSortAction>("Misc", "HSORT", "TSortFrame"),
    Row<TMwTextGetLineAction>("Misc", "HSORT", "TMwTextGetLineFrame"),
    Row<TMwImagesAction>("Misc", "IMAGEACTION", "TImagesFilesFrame TImagesOutputFrame TImagesRotateFrame TImagesResizeFrame"),
    Row<TMwJPEGLosslessTransformAction>("Misc", "IMAGEACTION", "TJPEGLosslessTransformFilesFrame TJPEGLosslessTransformFrame"),
    Row<TMwMutexAction>("Misc", "MUTEXACTION", "TMutexActionFrame"),
};

void RegisterFilePackage(bool isIDE) {
  RegisterRegistryConstants();
  CoreScriptingService().RegisterEnumeration<TMwListSeparator>("What parts the items of a loop over a list");
  OptionsService().RegisterOptions<TMwRobocopyOptions>();
  RegisterActionTypes(kActionTypes, isIDE);
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterFilePackage(context.GetIsIDE()); }
