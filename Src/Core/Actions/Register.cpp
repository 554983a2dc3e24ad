#include "Core/Actions/Register.h"

#include "Core/Actions/FlowControl/CommentAction.h"
#include "Core/Actions/FlowControl/DelayAction.h"
#include "Core/Actions/FlowControl/GroupAction.h"
#include "Core/Actions/FlowControl/IfThenAction.h"
#include "Core/Actions/FlowControl/IfVariableDefined.h"
#include "Core/Actions/Service.h"

namespace Brantex {

// Within a category the types keep this order.
void RegisterCoreActions() {
  static bool registered = false;
  if (std::exchange(registered, true)) return;
  TCoreActionService& service = ActionService();
  service.RegisterAction<TCommentAction>("Misc", "HCOMMENT");
  service.RegisterAction<TGroupAction>("Flow Control", "HACTION_GROUP");
  service.RegisterAction<TMwIfThenAction>("Flow Control", "IFTHENACTION");
  service.RegisterAction<TMwElseAction>("Flow Control", "ELSEACTION");
  service.RegisterAction<TMwIfPrevFailedAction>("Flow Control", "PREVFAILEDACTION");
  service.RegisterAction<TMwDelayAction>("Flow Control", "DELAYACTION");
  service.RegisterAction<TMwIfVariableDefined>("Variables", "IFVARDEFINED");
}

}  // namespace Brantex
