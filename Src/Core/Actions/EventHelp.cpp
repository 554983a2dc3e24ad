#include "Core/Actions/EventHelp.h"

#include "Core/Actions/Custom/BaseUserAction.h"

namespace Brantex {
namespace {

struct TEventHelp {
  std::string_view Event, Text;
};

// clang-format off
constexpr TEventHelp kEvents[] = {
    {"BeforeAction", "Runs before the action. SkipAction = true skips it, with all that lies in it."},
    {"AfterAction", "Runs behind the action, also after a failure. Only Continue decides how it ends: false fails it, true lets the run go on after a failure. "
                    "ActionResult says how it went; to change it fails nothing."},
    {"OnStatusMessage", "Runs for each line that the action logs. StatusMessage.MessageText is the line, which it may change."},
    {"OnRetry", "Runs after a failure, before each of the further tries that the page \"Runtime\" allows. AllowRetry = false gives up."},
    {"OnInterpretResult", "Runs when the program has ended. ActionResult = false fails the action, true makes a success of it. "
                          "The variable that gets the program's lines is still empty: AfterAction finds them there."},
    {"OnFirstRun", "Runs once, before the first pass of the loop is looked for."},
    {"OnAfterInitialisation", "Runs once, before the first pass. IterationCount is the number of passes, where the loop knows it."},
    {"OnBeforeEachIteration", "Runs before the actions of each pass. Iteration is its number, from 1."},
    {"OnAfterEachIteration", "Runs behind the actions of each pass. Iteration is its number, from 1."},
    {"OnSucceeded", "Runs when what the action waited for has come, after so many Seconds."},
    {"OnTimedOut", "Runs when the action has waited long enough. Fail = true fails it, false goes on without its actions."},
    {"OnExecute", "This is what the action does. ActionResult = false fails it. Why, the log has from Action.SendLogMessage(\"...\", stError)."},
    {"OnReadLine", "Runs for each line of the file, LineText."},
    {"OnFindText", "Runs for each text that was found, FoundText. ReplaceText takes its place, where the action replaces texts."},
    {"OnMatchGroup", "Runs for each group of each match. The group 0 is the whole match."},
    {"OnProcessLine", "Runs for each line in which the text was found. What it makes of LineText stands in the file."},
    {"OnSend", "Runs before the mail to each recipient. It may change Address, Name and Subject. Skip = true sends him none."},
    {"OnConnect", "Runs when the server is reached."},
    {"OnDisconnect", "Runs when the connection has ended."},
    {"OnChangeDir", "Runs when another folder of the server is open, CurrentDir."},
    {"OnUploadCompleted", "Runs for each file that has reached the server."},
    {"OnDownloadCompleted", "Runs for each file that has come from the server."},
};
// clang-format on

}  // namespace

std::string HelpOfEvent(TMwAction& action, std::string_view event) {
  const auto* custom = dynamic_cast<const TMwBaseUserAction*>(&action);
  const auto definition = custom ? custom->GetActionDef() : nullptr;
  for (const TMwUserActionEventDef& own : definition ? definition->Events : std::vector<TMwUserActionEventDef>()) {
    if (Text::Same(own.Name, event)) return own.EventDescription;
  }
  const auto known = std::ranges::find_if(kEvents, [&](const TEventHelp& help) { return Text::Same(help.Event, event); });
  if (known == std::end(kEvents)) return {};
  const bool isBeforeChildren =
      Text::Same(event, "AfterAction") && action.HoldsActions() && action.GetActionType() != TMwActionType::atAsyncAction;
  if (Text::Same(event, "BeforeAction") && IsLoop(action)) return std::string(known->Text) + " In a loop it runs before each pass.";
  return std::string(known->Text) + (isBeforeChildren ? " It runs before the actions in this one, in a loop at each pass." : "");
}

}  // namespace Brantex
