#pragma once
#include <gtest/gtest.h>

#include "Core/Logging/Receiver.h"
#include "Core/Messaging/Messages.h"
#include "Platform/Guid.h"
#include "TestSupport.h"

// A run as the engine reports it, for the tests of the log.
namespace Brantex::Test {

inline const std::string cMainList = "{10000000-0000-4000-8000-000000000000}";

// The nth action of a test; ids of actions are always GUID texts.
inline std::string ActionID(int n) {
  std::string digits = std::to_string(n);
  return "{20000000-0000-4000-8000-" + std::string(12 - digits.size(), '0') + digits + "}";
}

struct TTestLog {
  TTempDir Dir;
  std::string File = Dir / "build.log5";
  std::shared_ptr<TMwLogArchive> Archive = std::make_shared<TMwLogArchive>();
  std::shared_ptr<IMessageChannel> Channel = TMessageChannelFactory::CreateChannel();
  std::string Error;  // what the channel was told
  bool IsDisabled = false;
  TDateTime Time = EncodeDateTime(2024, 3, 5, 10, 0, 0);  // advances by a second for each record
  std::shared_ptr<TMwLogReceiver> Receiver = std::make_shared<TMwLogReceiver>(Channel, [this] { return IsDisabled; });

  TTestLog() {
    Channel->SetOnError([this](const std::string& message) { Error = message; });
    Archive->Open(File, false);
    Receiver->SetArchive(Archive);
  }
  ~TTestLog() { Receiver.reset(); }

  template <class T>
  void Send(T record) {
    record.MessageDateTime = Time;
    Time.Value += 1.0 / 86400;
    Channel->Send(std::move(record));
  }
  void Flush() { ASSERT_TRUE(Channel->Flush({}, 10000)); }

  void StartBuild(const std::string& project = "/p/demo.cvp5") {
    Send(TCoreBuildStartMessage{.ProjectFile = project, .StartedBy = "ann"});
    Send(TCoreActionListStartMessage{.TargetCurrentID = cMainList, .ActionListInstance = 1, .ActionListName = "Default"});
  }
  void EndBuild(bool result = true, int failedAction = 0) {
    Send(TCoreActionListEndMessage{.TargetCurrentID = cMainList, .ActionListInstance = 1, .ActionListResult = result});
    Send(
        TCoreBuildEndMessage{.ErrorActionID = failedAction ? ActionID(failedAction) : "", .ErrorActionInstance = 1, .BuildResult = result});
    Flush();
  }
  void Start(int action, int parent = 0, int instance = 1, bool hidden = false) {
    Send(TCoreActionStartMessage{.ActionID = ActionID(action),
                                 .ActionInstance = instance,
                                 .ActionClassName = "TMwDemoAction",
                                 .ActionName = "Demo",
                                 .ActionLogTitle = "action " + std::to_string(action),
                                 .OriginalActionID = ActionID(action),
                                 .ActionStatus = TMwActionStatus::bsRunning,
                                 .ActionHidden = hidden,
                                 .ParentActionID = parent ? ActionID(parent) : "",
                                 .ParentActionInstance = parent ? 1 : 0,
                                 .TargetCurrentID = cMainList,
                                 .TargetInstance = 1});
  }
  void Say(int action, const std::string& text, TStatusTag tag = TStatusTag::Information, int instance = 1) {
    Send(TCoreActionStatusMessage{.ActionID = ActionID(action), .ActionInstance = instance, .Status = tag, .MessageText = text});
  }
  void End(int action, TMwActionStatus status = TMwActionStatus::bsCompleted, int instance = 1) {
    Send(TCoreActionEndMessage{.ActionID = ActionID(action),
                               .ActionInstance = instance,
                               .ActionResult = status != TMwActionStatus::bsError,
                               .ActionStatus = status,
                               .TargetCurrentID = cMainList,
                               .ActionListInstance = 1});
  }
  void StartGroup(int action, const std::string& name) {
    Send(TCoreActionStartMessageGroupMessage{
        .ActionID = ActionID(action), .ActionInstance = 1, .MessageGroupType = TMessageGroupType::gtConsole, .MessageGroupName = name});
  }
  void EndGroup(int action, TStatusTag tag = TStatusTag::Information) {
    Send(TCoreActionEndMessageGroupMessage{.ActionID = ActionID(action), .ActionInstance = 1, .Status = tag});
  }

  std::string LatestBuildID() { return Archive->GetLatestBuildHistoryItem()->BuildID; }
  // The titles of some rows, parted by commas.
  static std::string Titles(const TMwLogItemCollection& items) {
    std::string titles;
    for (const TMwLogItem& item : items) titles += (titles.empty() ? "" : ",") + item.LogTitle;
    return titles;
  }
};

}  // namespace Brantex::Test
