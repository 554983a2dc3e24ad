#include "Core/Scripting/Service.h"
#include "PlugIns/FileAndMiscPackage/DateDiffAction.h"
#include "PlugIns/FileAndMiscPackage/MwCreateTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwDateTimeAction.h"
#include "PlugIns/FileAndMiscPackage/MwFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwFolderIterator.h"
#include "PlugIns/FileAndMiscPackage/MwIniFile.h"
#include "PlugIns/FileAndMiscPackage/MwIniFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwListIterator.h"
#include "PlugIns/FileAndMiscPackage/MwLogVariableValues.h"
#include "PlugIns/FileAndMiscPackage/MwRandomNumberAction.h"
#include "PlugIns/FileAndMiscPackage/MwReadTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/MwReadTextFileIterator.h"
#include "PlugIns/FileAndMiscPackage/MwReplaceVariablesAction.h"
#include "PlugIns/FileAndMiscPackage/MwSortAction.h"
#include "PlugIns/FileAndMiscPackage/MwTextFind.h"
#include "PlugIns/FileAndMiscPackage/MwTextGetLineAction.h"
#include "PlugIns/FileAndMiscPackage/MwTextReplaceAction.h"
#include "PlugIns/FileAndMiscPackage/MwVariablesSaveLoadAction.h"
#include "PlugIns/FileAndMiscPackage/MwWriteToTextFileAction.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex {

template <class... T>
static TActionClasses Classes() {
  return {&T::Class()...};
}

TActionClasses RegisterTextActions() {
  CoreScriptingService().RegisterEnumeration<TMwListSeparator>();
  return Classes<TMwTextFindAction, TMwCreateTextFileAction, TMwReadTextFileAction, TMwWriteToTextFileAction, TFileIterator,
                 TFolderIterator, TReadTextFileIterator, TIniFileIterator, TMwListIterator, TReadIniFileAction, TWriteIniFileAction,
                 TEraseIniFileSectionAction, TDateTimeAction, TDateDiffAction, TMwRandomNumberAction, TMwTextGetLineAction, TMwSortAction,
                 TTextReplaceAction, TMwReplaceVariablesAction, TMwLogVariablesAction, TMwVariablesSaveAction, TMwVariablesLoadAction>();
}

}  // namespace Brantex
