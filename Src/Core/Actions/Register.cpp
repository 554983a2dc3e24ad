#include "Core/Actions/Register.h"

#include "Core/Actions/FileSets/FileSetDefineAction.h"
#include "Core/Actions/FileSets/FileSetDeleteAction.h"
#include "Core/Actions/FlowControl/CommentAction.h"
#include "Core/Actions/FlowControl/DelayAction.h"
#include "Core/Actions/FlowControl/ExitActionListAction.h"
#include "Core/Actions/FlowControl/ExitLoopAction.h"
#include "Core/Actions/FlowControl/ForLoopAction.h"
#include "Core/Actions/FlowControl/GroupAction.h"
#include "Core/Actions/FlowControl/IfThenAction.h"
#include "Core/Actions/FlowControl/IfVariableDefined.h"
#include "Core/Actions/FlowControl/IncludeProjectAction.h"
#include "Core/Actions/FlowControl/ParallelActionGroupAction.h"
#include "Core/Actions/FlowControl/RunActionListAction.h"
#include "Core/Actions/FlowControl/SwitchCaseActions.h"
#include "Core/Actions/FlowControl/TriggerFilesIteratorAction.h"
#include "Core/Actions/FlowControl/TryExceptFinallyActions.h"
#include "Core/Actions/FlowControl/WhileAction.h"
#include "Core/Actions/Lists/ListBase.h"
#include "Core/Actions/Lists/ListDefineAction.h"
#include "Core/Actions/Lists/ListTypeIteratorAction.h"
#include "Core/Actions/PropertySets/DefineAction.h"
#include "Core/Actions/PropertySets/LoadAction.h"
#include "Core/Actions/PropertySets/SaveAction.h"
#include "Core/Actions/Service.h"
#include "Core/Actions/System/CredentialActions.h"
#include "Core/Actions/System/ExportLogAction.h"
#include "Core/Actions/System/SaveProjectAction.h"
#include "Core/Actions/System/SetStatusAndProgressActions.h"
#include "Core/Actions/Variables/AppendToVariableAction.h"
#include "Core/Actions/Variables/DefineVariableAction.h"
#include "Core/Actions/Variables/ResetVariableAction.h"
#include "Core/Actions/Variables/SetVariableAction.h"

namespace Brantex {

// Within a category the types keep this order.
void RegisterCoreActions() {
  static bool registered = false;
  if (std::exchange(registered, true)) return;
  TCoreActionService& service = ActionService();
  service.RegisterAction<TCommentAction>("Misc", "HCOMMENT");
  service.RegisterAction<TGroupAction>("Flow Control", "HACTION_GROUP");
  service.RegisterAction<TMwParallelGroupAction>("Flow Control", "PARALLELACTIONGROUP");
  service.RegisterAction<TWhileAction>("Flow Control", "HWHILE");
  service.RegisterAction<TExitLoopAction>("Flow Control", "HEXITLOOP");
  service.RegisterAction<TIncludeProjectAction>("Flow Control", "INCLUDEPROJECT");
  service.RegisterAction<TRunActionListAction>("Flow Control", "RUNACTIONLIST");
  service.RegisterAction<TMwExitActionListAction>("Flow Control", "EXITACTIONLIST");
  service.RegisterAction<TMwStopBuildAction>("Flow Control", "STOPBUILDACTION");
  service.RegisterAction<TExportLogAction>("Corvane IDE", "EXPORTLOG");
  service.RegisterAction<TMwTryAction>("Flow Control", "TRYACTION");
  service.RegisterAction<TMwExceptAction>("Flow Control", "CATCHACTION");
  service.RegisterAction<TMwFinallyAction>("Flow Control", "FINALLYACTION");
  service.RegisterAction<TMwEndBlockAction>("Flow Control", "ENDACTION");
  service.RegisterAction<TMwRaiseExceptionAction>("Flow Control", "STOPBUILDACTION");
  service.RegisterAction<TMwIfThenAction>("Flow Control", "IFTHENACTION");
  service.RegisterAction<TMwElseAction>("Flow Control", "ELSEACTION");
  service.RegisterAction<TMwIfPrevFailedAction>("Flow Control", "PREVFAILEDACTION");
  service.RegisterAction<TMwSwitchAction>("Flow Control", "SWITCHACTION");
  service.RegisterAction<TMwCaseAction>("Flow Control", "CASEACTION");
  service.RegisterAction<TMwDelayAction>("Flow Control", "DELAYACTION");
  service.RegisterAction<TAppendToVariableAction>("Variables", "HSETVARIABLE");
  service.RegisterAction<TSetVariableAction>("Variables", "HSETVARIABLE");
  service.RegisterAction<TMwPropertySetDefineAction>("Property Sets", "PROPSETDEFINE");
  service.RegisterAction<TMwPropertySetLoadFromINIAction>("Property Sets", "PROPSETLOADINI");
  service.RegisterAction<TMwPropertySetLoadFromRegAction>("Property Sets", "PROPSETLOADREG");
  service.RegisterAction<TMwPropertySetLoadFromMWDAction>("Property Sets", "PROPSETLOADMWD");
  service.RegisterAction<TMwPropertySetSaveToINIAction>("Property Sets", "PROPSETSAVEINI");
  service.RegisterAction<TMwPropertySetSaveToRegAction>("Property Sets", "PROPSETSAVEREG");
  service.RegisterAction<TMwPropertySetSaveToMWDAction>("Property Sets", "PROPSETSAVEMWD");
  service.RegisterAction<TMwPropertySetIncAction>("Property Sets", "PROPSETINC");
  service.RegisterAction<TMwPropertySetLogAction>("Property Sets", "PROPSETLOG");
  service.RegisterAction<TMwPropertySetSetValuesAction>("Property Sets", "PROPSETSETVALS");
  service.RegisterAction<TMwPropertySetToVariableAction>("Property Sets", "PROPSETTOVAR");
  service.RegisterAction<TMwForLoop>("Flow Control", "FORLOOPACTION");
  service.RegisterAction<TMwIfVariableDefined>("Variables", "IFVARDEFINED");
  service.RegisterAction<TMwResetVariableAction>("Variables", "RESETVARIABLE");
  service.RegisterAction<TMwDefineVariableAction>("Variables", "DEFINEVARIABLE");
  service.RegisterAction<TMwSaveProjectAction>("Corvane IDE", "SAVEPROJECT");
  service.RegisterAction<TMwFileSetDefineAction>("File Sets", "FILESET");
  service.RegisterAction<TMwFileSetToVariableAction>("File Sets", "FILESETTOVAR");
  service.RegisterAction<TMwFileSetLogFilesAction>("File Sets", "FILESETLOG");
  service.RegisterAction<TMwFileSetRefreshAction>("File Sets", "FILESETREFRESH");
  service.RegisterAction<TMwFileSetDeleteAction>("File Sets", "FILESETDELETE");
  service.RegisterAction<TMwSetEstimatedProgressTotalAction>("Corvane IDE", "TOTALPROGRESSACTION");
  service.RegisterAction<TMwSetBuildStatusMessage>("Corvane IDE", "BUILDMESSAGEACTION");
  service.RegisterAction<TMwListDefineAction>("Stacks & Queues", "QDEFINE");
  service.RegisterAction<TMwListLogItemsAction>("Stacks & Queues", "QLOG");
  service.RegisterAction<TMwListPushAction>("Stacks & Queues", "QPUSH");
  service.RegisterAction<TMwListPopAction>("Stacks & Queues", "QPOP");
  service.RegisterAction<TMwListPeekAction>("Stacks & Queues", "QPEEK");
  service.RegisterAction<TMwListGetCountAction>("Stacks & Queues", "QCOUNT");
  service.RegisterAction<TMwListInsertAction>("Stacks & Queues", "QINSERT");
  service.RegisterAction<TMwListIsEmptyAction>("Stacks & Queues", "QISEMPTY");
  service.RegisterAction<TMwListClearAction>("Stacks & Queues", "QCLEAR");
  service.RegisterAction<TMwListContainsAction>("Stacks & Queues", "QPEEK");
  service.RegisterAction<TStackQueueIteratorAction>("Stacks & Queues", "QITERATOR");
  service.RegisterAction<TWindowsCredentialReadAction>("Windows", "HWINCREDREAD");
  service.RegisterAction<TWindowsCredentialWriteAction>("Windows", "HWINCREDWRITE");
  service.RegisterAction<TWindowsCredentialDeleteAction>("Windows", "HWINCREDDELETE");
  TSerializationRegistry::RegisterClasses<TProjectParameter, TProjectParameterCollection, TMwListObject>();
  TMwListTypeRegistry::RegisterListClass(TMwListObject::Class());
  TSerializationRegistry::RegisterClasses<TTrigerFilesIteratorAction>();  // read from files, but not offered
}

}  // namespace Brantex
