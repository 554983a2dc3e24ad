#include "Core/BuiltInActions/Register.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/ActionTypes.h"
#include "Core/Actions/FileSpec.h"
#include "Core/BuiltInActions/FileSets/FileSetDefineAction.h"
#include "Core/BuiltInActions/FileSets/FileSetDeleteAction.h"
#include "Core/BuiltInActions/FlowControl/CommentAction.h"
#include "Core/BuiltInActions/FlowControl/DelayAction.h"
#include "Core/BuiltInActions/FlowControl/ExitActionListAction.h"
#include "Core/BuiltInActions/FlowControl/ExitLoopAction.h"
#include "Core/BuiltInActions/FlowControl/ForLoopAction.h"
#include "Core/BuiltInActions/FlowControl/GroupAction.h"
#include "Core/BuiltInActions/FlowControl/IfThenAction.h"
#include "Core/BuiltInActions/FlowControl/IfVariableDefined.h"
#include "Core/BuiltInActions/FlowControl/IncludeProjectAction.h"
#include "Core/BuiltInActions/FlowControl/ParallelActionGroupAction.h"
#include "Core/BuiltInActions/FlowControl/RunActionListAction.h"
#include "Core/BuiltInActions/FlowControl/SwitchCaseActions.h"
#include "Core/BuiltInActions/FlowControl/TriggerFilesIteratorAction.h"
#include "Core/BuiltInActions/FlowControl/TryExceptFinallyActions.h"
#include "Core/BuiltInActions/FlowControl/WhileAction.h"
#include "Core/BuiltInActions/Lists/ListBase.h"
#include "Core/BuiltInActions/Lists/ListDefineAction.h"
#include "Core/BuiltInActions/Lists/ListTypeIteratorAction.h"
#include "Core/BuiltInActions/PropertySets/DefineAction.h"
#include "Core/BuiltInActions/PropertySets/LoadAction.h"
#include "Core/BuiltInActions/PropertySets/SaveAction.h"
#include "Core/BuiltInActions/System/CredentialActions.h"
#include "Core/BuiltInActions/System/ExportLogAction.h"
#include "Core/BuiltInActions/System/SaveProjectAction.h"
#include "Core/BuiltInActions/System/SetStatusAndProgressActions.h"
#include "Core/BuiltInActions/Variables/AppendToVariableAction.h"
#include "Core/BuiltInActions/Variables/DefineVariableAction.h"
#include "Core/BuiltInActions/Variables/ResetVariableAction.h"
#include "Core/BuiltInActions/Variables/SetVariableAction.h"

namespace Brantex {

// Within a category lists show this order.
static const TActionTypeRow kActionTypes[] = {
    Row<TCommentAction>("Misc", "HCOMMENT"),
    Row<TGroupAction>("Flow Control", "HACTION_GROUP"),
    Row<TMwParallelGroupAction>("Flow Control", "PARALLELACTIONGROUP"),
    Row<TWhileAction>("Flow Control", "HWHILE"),
    Row<TExitLoopAction>("Flow Control", "HEXITLOOP"),
    Row<TIncludeProjectAction>("Flow Control", "INCLUDEPROJECT"),
    Row<TRunActionListAction>("Flow Control", "RUNACTIONLIST"),
    Row<TMwExitActionListAction>("Flow Control", "EXITACTIONLIST"),
    Row<TMwStopBuildAction>("Flow Control", "STOPBUILDACTION"),
    Row<TExportLogAction>("Corvane IDE", "EXPORTLOG", "TExportLogPage"),
    Row<TMwTryAction>("Flow Control", "TRYACTION"),
    Row<TMwExceptAction>("Flow Control", "CATCHACTION"),
    Row<TMwFinallyAction>("Flow Control", "FINALLYACTION"),
    Row<TMwEndBlockAction>("Flow Control", "ENDACTION"),
    Row<TMwRaiseExceptionAction>("Flow Control", "STOPBUILDACTION"),
    Row<TMwIfThenAction>("Flow Control", "IFTHENACTION"),
    Row<TMwElseAction>("Flow Control", "ELSEACTION"),
    Row<TMwIfPrevFailedAction>("Flow Control", "PREVFAILEDACTION"),
    Row<TMwSwitchAction>("Flow Control", "SWITCHACTION"),
    Row<TMwCaseAction>("Flow Control", "CASEACTION"),
    Row<TMwDelayAction>("Flow Control", "DELAYACTION"),
    Row<TAppendToVariableAction>("Variables", "HSETVARIABLE"),
    Row<TSetVariableAction>("Variables", "HSETVARIABLE"),
    Row<TMwPropertySetDefineAction>("Property Sets", "PROPSETDEFINE"),
    Row<TMwPropertySetLoadFromINIAction>("Property Sets", "PROPSETLOADINI"),
    Row<TMwPropertySetLoadFromRegAction>("Property Sets", "PROPSETLOADREG"),
    Row<TMwPropertySetLoadFromMWDAction>("Property Sets", "PROPSETLOADMWD"),
    Row<TMwPropertySetSaveToINIAction>("Property Sets", "PROPSETSAVEINI"),
    Row<TMwPropertySetSaveToRegAction>("Property Sets", "PROPSETSAVEREG"),
    Row<TMwPropertySetSaveToMWDAction>("Property Sets", "PROPSETSAVEMWD"),
    Row<TMwPropertySetIncAction>("Property Sets", "PROPSETINC"),
    Row<TMwPropertySetLogAction>("Property Sets", "PROPSETLOG"),
    Row<TMwPropertySetSetValuesAction>("Property Sets", "PROPSETSETVALS"),
    Row<TMwPropertySetToVariableAction>("Property Sets", "PROPSETTOVAR"),
    Row<TMwForLoop>("Flow Control", "FORLOOPACTION"),
    Row<TMwIfVariableDefined>("Variables", "IFVARDEFINED"),
    Row<TMwResetVariableAction>("Variables", "RESETVARIABLE"),
    Row<TMwDefineVariableAction>("Variables", "DEFINEVARIABLE"),
    Row<TMwSaveProjectAction>("Corvane IDE", "SAVEPROJECT"),
    Row<TMwFileSetDefineAction>("File Sets", "FILESET"),
    Row<TMwFileSetToVariableAction>("File Sets", "FILESETTOVAR"),
    Row<TMwFileSetLogFilesAction>("File Sets", "FILESETLOG"),
    Row<TMwFileSetRefreshAction>("File Sets", "FILESETREFRESH"),
    Row<TMwFileSetDeleteAction>("File Sets", "FILESETDELETE"),
    Row<TMwSetEstimatedProgressTotalAction>("Corvane IDE", "TOTALPROGRESSACTION"),
    Row<TMwSetBuildStatusMessage>("Corvane IDE", "BUILDMESSAGEACTION"),
    Row<TMwListDefineAction>("Stacks & Queues", "QDEFINE"),
    Row<TMwListLogItemsAction>("Stacks & Queues", "QLOG"),
    Row<TMwListPushAction>("Stacks & Queues", "QPUSH"),
    Row<TMwListPopAction>("Stacks & Queues", "QPOP"),
    Row<TMwListPeekAction>("Stacks & Queues", "QPEEK"),
    Row<TMwListGetCountAction>("Stacks & Queues", "QCOUNT"),
    Row<TMwListInsertAction>("Stacks & Queues", "QINSERT"),
    Row<TMwListIsEmptyAction>("Stacks & Queues", "QISEMPTY"),
    Row<TMwListClearAction>("Stacks & Queues", "QCLEAR"),
    Row<TMwListContainsAction>("Stacks & Queues", "QPEEK"),
    Row<TStackQueueIteratorAction>("Stacks & Queues", "QITERATOR"),
    Row<TWindowsCredentialReadAction>("Windows", "HWINCREDREAD"),
    Row<TWindowsCredentialWriteAction>("Windows", "HWINCREDWRITE"),
    Row<TWindowsCredentialDeleteAction>("Windows", "HWINCREDDELETE"),
};

void RegisterCoreActions() {
  TMwFileSetFilterDate::DateBeside = [](IMwActionInternal& action, const std::string& value) {
    auto* const own = dynamic_cast<TMwAction*>(&action);
    return own ? own->Expand<TExpandedText>(value, TMwAction::BestPossible).Date : std::nullopt;
  };
  TFileSetHost::Expand = [](IMwActionInternal& action, const std::string& what, const std::string& value, TFileSetPath& path) {
    auto* const own = dynamic_cast<TMwAction*>(&action);
    if (!own) return TFileSetHost::ExpandPlainly(action, what, value, path);
    TExpandedText text;
    const TMwAction::TNeed need =
        path.Use == TFileSetPath::Included ? TMwAction::MayBeEmpty : TMwAction::Required;  // below the folder, /*.txt is no path
    if (!(path.Use == TFileSetPath::Excluded ? own->Expand(what, TPathText(value), text) : own->Expand(what, TFileName(value), text, need)))
      return false;
    TFileSpec spec = PatternOf(text);
    const bool hasEmptied = std::ranges::any_of(text.Pieces, &TExpandedText::TPiece::IsEmptied);
    path = {std::move(spec.Path), spec.IsName, std::move(spec.Lost), hasEmptied};
    return true;
  };
  TFileSetHost::WarnOnce = [](IMwActionInternal& action, const std::string& text) {
    auto* const own = dynamic_cast<TMwAction*>(&action);
    own ? own->ActionLog().WarnOnce(text, text) : action.LogWarning(text);
  };
  static bool registered = false;
  if (std::exchange(registered, true)) return;
  RegisterActionTypes(kActionTypes, true);  // what host it is for isn't known yet
  TSerializationRegistry::RegisterClasses<TProjectParameter, TProjectParameterCollection, TMwListObject>();
  TMwListTypeRegistry::RegisterListClass(TMwListObject::Class());
  TSerializationRegistry::RegisterClasses<TTrigerFilesIteratorAction>();  // read from files, but not offered
}

}  // namespace Brantex
