#include "Core/Logging/History.h"

#include "Core/Logging/TestLog.h"

namespace Brantex {
namespace {

struct LogHistory : ::testing::Test, TTestLog {
  void RunBuild(TDateTime start, bool result) {
    Time = start;
    StartBuild();
    EndBuild(result);
  }
  // The entries that count anything, as "label success/fail".
  std::string Stats(TBuildStatsType type, bool success = true, bool fail = true, TDateTime from = {}, TDateTime to = {}) {
    std::string text;
    for (const TStatsObj& e : Archive->GetBuildHistoryStats(type, success, fail, from, to)) {
      if (e.Success + e.Fail > 0) text += e.Item + " " + std::to_string(e.Success) + "/" + std::to_string(e.Fail) + "; ";
    }
    return text;
  }
};

TEST_F(LogHistory, FindsActionsByTitleAndMessage) {
  StartBuild();
  for (int action = 1; action <= 4; ++action) Start(action);
  Say(1, "50% done");
  Say(2, "500 done, \xC3\x84rger mit \"Quotes\"");
  Send(TCoreActionSetLogTitleMessage{.ActionID = ActionID(3), .ActionInstance = 1, .LogTitle = "half: 50%"});
  EndBuild();
  std::pair<std::string, std::string> cases[] = {
      {"message:50%", "action 1"},
      {"ACTION:50%", "half: 50%"},
      {"50%", "action 1,half: 50%"},
      {"\xC3\xA4RGER", "action 2"},
      {"_", ""},
      {"mit \"quotes\"", "action 2"},
      {"action:done", ""},
      {"Message:DONE", "action 1,action 2"},
      {"' OR 1=1 --", ""},
  };
  for (auto& [search, found] : cases) EXPECT_EQ(Titles(Archive->FindActionsWithDescription(LatestBuildID(), search)), found) << search;
}

TEST_F(LogHistory, ListsFailedAndHiddenActions) {
  StartBuild();
  using S = TMwActionStatus;
  S status[] = {S::bsError, S::bsCompleted, S::bsErrorIgnored, S::bsError, S::bsError};
  for (int action = 1; action <= 5; ++action) {
    Start(action, 0, 1, action > 1);
    End(action, status[action - 1]);
  }
  EndBuild(false, 5);
  std::string build = LatestBuildID();
  EXPECT_EQ(Titles(Archive->GetActionsInError(build, 0)), "action 1,action 4,action 5");
  EXPECT_EQ(Titles(Archive->GetActionsInError(build, 2)), "action 1,action 4");
  EXPECT_EQ(Titles(Archive->GetLastErrorAction(build)), "action 5");
  EXPECT_EQ(Titles(Archive->GetIgnoredActionsInError(build)), "action 3");
  int64_t list = Archive->GetLogItems(build, Archive->GetLatestBuildHistoryItem()->LogID, false).at(0).LogID;
  EXPECT_EQ(Titles(Archive->GetLogItems(build, list, false)), "action 1,action 3,action 4,action 5");
  EXPECT_EQ(Archive->GetLogItems(build, list, true).size(), 5u);
  EXPECT_THROW(Archive->GetBuildHistoryItemByID("{0}"), Exception);
}

TEST_F(LogHistory, CountsBuildsByTime) {
  EXPECT_EQ(Archive->GetBuildHistoryStats(TBuildStatsType::bsTimeOfDay, true, true, {}, {}).size(), 24u);
  EXPECT_TRUE(Archive->GetBuildHistoryStats(TBuildStatsType::bsByDay, true, true, {}, {}).empty());
  RunBuild(EncodeDateTime(2020, 12, 31, 23, 30), true);  // Thursday, week 53
  RunBuild(EncodeDateTime(2021, 1, 3, 9), false);        // Sunday, week 53 of the year before
  RunBuild(EncodeDateTime(2021, 1, 4, 9), true);         // Monday, week 1
  Send(TCoreBuildStartMessage{.IsPart = true});          // somebody has tried a few actions
  EndBuild(false);
  EXPECT_TRUE(Archive->GetLatestBuildHistoryItem()->IsPart);
  StartBuild();  // still runs, so it does not count
  Flush();
  EXPECT_EQ(Stats(TBuildStatsType::bsByWeek), "1 1/0; 53 1/1; ");
  EXPECT_EQ(Stats(TBuildStatsType::bsDayOfWeek), "Monday 1/0; Thursday 1/0; Sunday 0/1; ");
  EXPECT_EQ(Stats(TBuildStatsType::bsByMonth), "January 1/1; December 1/0; ");
  EXPECT_EQ(Stats(TBuildStatsType::bsTimeOfDay, false, true), "9:00 0/1; ");
  EXPECT_EQ(Stats(TBuildStatsType::bsByDay, true, true, EncodeDateTime(2021, 1, 1), EncodeDateTime(2021, 1, 3)), "2021-01-03 0/1; ");
  int good = 0, bad = 0;
  Archive->GetBuildSuccessRatio(good, bad, {}, EncodeDateTime(2021, 1, 3));
  EXPECT_EQ(std::make_pair(good, bad), std::make_pair(1, 1));
}

}  // namespace
}  // namespace Brantex
