#include "Core/Logging/Archive.h"

#include <sys/resource.h>
#include <sys/wait.h>

#include "Core/Logging/TestLog.h"
#include "Core/Logging/Utils.h"
#include "Core/Utils/ErrorReport.h"

namespace Brantex {
namespace {

struct LogArchive : ::testing::Test, TTestLog {
  std::vector<std::string> Reports;
  LogArchive() {
    AssignGlobalErrorReportingProcedure([this](const std::string& message) { Reports.push_back(message); });
  }
  ~LogArchive() override { AssignGlobalErrorReportingProcedure({}); }

  std::string Messages(const std::string& build, int action) {
    std::string text;
    for (const TMwLogItem& item : Archive->GetLogsForAction(build, ActionID(action))) {
      for (const TMwLogMessageItem& line : Archive->GetMessagesForLogItem(build, item.LogID)) text += line.Text + "|";
    }
    return text;
  }
  void RunBuild() {
    StartBuild();
    Start(1);
    Say(1, "hello");
    End(1);
    EndBuild();
  }
};

TEST_F(LogArchive, KeepsTheTreeOfARun) {
  StartBuild();
  Start(1);
  Start(2, 1);
  Say(2, "one\r\ntwo", TStatusTag::Warning);
  End(2, TMwActionStatus::bsError);
  Send(TCoreActionChildrenDoneMessage{
      .ActionID = ActionID(1), .ActionInstance = 1, .TargetCurrentID = cMainList, .ActionListInstance = 1, .HasChildErrors = true});
  End(1);
  Start(3);
  End(3, TMwActionStatus::bsSkipped);
  EndBuild(false, 2);

  auto build = Archive->GetLatestBuildHistoryItem();
  ASSERT_TRUE(build);
  EXPECT_EQ(build->BuildTitle, "/p/demo.cvp5");
  EXPECT_FALSE(build->Result);
  EXPECT_EQ(std::make_tuple(build->TotalActions, build->SuccessfulActions, build->ErrorActions, build->SkippedActions),
            std::make_tuple(3, 1, 1, 1));
  EXPECT_NEAR(build->GetRunTime().Value * 86400, 11, 0.01);

  auto lists = Archive->GetLogItems(build->BuildID, build->LogID, false);
  ASSERT_EQ(Titles(lists), "Default");
  EXPECT_EQ(lists[0].LogItemType, TLogItemType::liActionList);
  EXPECT_FALSE(lists[0].Result);
  auto actions = Archive->GetLogItems(build->BuildID, lists[0].LogID, false);
  ASSERT_EQ(Titles(actions), "action 1,action 3");
  auto children = Archive->GetLogItems(build->BuildID, actions[0].LogID, false);
  ASSERT_EQ(Titles(children), "action 2");
  auto lines = Archive->GetMessagesForLogItem(build->BuildID, children[0].LogID);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[1].Text, "two");
  EXPECT_EQ(lines[1].StatusTag, TStatusTag::Warning);
  EXPECT_EQ(Error, "");
}

TEST_F(LogArchive, LinesOfAnEarlierInstanceFindTheirAction) {
  StartBuild();
  Start(1, 0, 1);
  Start(1, 0, 2);
  Say(1, "late", TStatusTag::Information, 1);
  EndBuild();
  auto runs = Archive->GetLogsForAction(LatestBuildID(), ActionID(1));
  ASSERT_EQ(runs.size(), 2u);
  EXPECT_EQ(Archive->GetMessagesForLogItem(LatestBuildID(), runs[0].LogID).size(), 1u);
  EXPECT_EQ(Archive->GetMessagesForLogItem(LatestBuildID(), runs[1].LogID).size(), 0u);
}

TEST_F(LogArchive, BranchesThatOverlapStandInTheOrderOfTheirStartsWhileTheyRunAndAfterwards) {
  constexpr int kBranches = 40;
  StartBuild();
  Start(100);
  std::string titles;
  for (int i = 1; i <= kBranches; ++i) {
    Start(i, 100);
    Say(i, "line");
    titles += (i > 1 ? "," : "") + (i == 38 ? "renamed" : "action " + std::to_string(i));
  }
  Send(TCoreActionSetLogTitleMessage{.ActionID = ActionID(38), .ActionInstance = 1, .LogTitle = "renamed"});
  auto branches = [&] {
    Flush();
    return Archive->GetLogItems(LatestBuildID(), Archive->GetLogsForAction(LatestBuildID(), ActionID(100))[0].LogID, false);
  };
  EXPECT_EQ(Titles(branches()), titles);
  for (int i = kBranches; i > 0; --i) End(i, i % 2 ? TMwActionStatus::bsError : TMwActionStatus::bsCompleted);
  Start(41, 100);  // runs on
  const auto rows = branches();
  ASSERT_EQ(Titles(rows), titles + ",action 41");
  for (int i = 1; i <= kBranches; ++i) {
    const TMwLogItem& row = rows[size_t(i) - 1];
    EXPECT_EQ(row.Result, i % 2 == 0) << i;
    EXPECT_GT(row.EndTime.Value, row.StartTime.Value) << i;
    EXPECT_EQ(Messages(LatestBuildID(), i), "line|") << i;
  }
  EXPECT_EQ(rows.back().EndTime.Value, 0);
  EndBuild(false);
  EXPECT_EQ(Titles(branches()), titles + ",action 41");
  EXPECT_EQ(Error, "");
}

TEST_F(LogArchive, TitlesLoseQuotesAndLineBreaks) {
  StartBuild();
  Start(1);
  Send(TCoreBuildSetLogTitleMessage{.LogTitle = "it's \"1\"\r\n2"});
  Send(TCoreActionSetLogTitleMessage{.ActionID = ActionID(1), .ActionInstance = 1, .LogTitle = "O'Neill; DROP TABLE Log"});
  End(1);
  EndBuild();
  EXPECT_EQ(Archive->GetLatestBuildHistoryItem()->BuildTitle, "it s  1  2");
  EXPECT_EQ(Titles(Archive->GetLogsForAction(LatestBuildID(), ActionID(1))), "O Neill; DROP TABLE Log");
}

// A message about an action that never started ends the writing of its build; the build's own end and the next build are written.
TEST_F(LogArchive, AfterAFailureTheRestOfTheBuildIsLeftOut) {
  StartBuild();
  Start(1);
  Say(7, "lost");
  Flush();
  EXPECT_EQ(Error.find("Unable to find parent id of action. ActionID: " + ActionID(7)), 0u) << Error;
  Say(1, "skipped");
  EndBuild(false);
  std::string first = LatestBuildID();
  EXPECT_EQ(Messages(first, 1), "");
  EXPECT_FALSE(Archive->GetLatestBuildHistoryItem()->Result);
  RunBuild();
  EXPECT_NE(LatestBuildID(), first);
  EXPECT_EQ(Messages(LatestBuildID(), 1), "hello|");
  EXPECT_TRUE(Reports.empty());
  EXPECT_FALSE(std::filesystem::exists(Dir / "build.1.log5"));
}

// A database error that does not come from a damaged file leaves the file where it is.
TEST_F(LogArchive, AnActionThatStartsTwiceIsReported) {
  StartBuild();
  Start(1);
  Start(1);
  EndBuild(false);
  ASSERT_EQ(Reports.size(), 1u);
  EXPECT_NE(Reports[0].find("UNIQUE constraint failed"), std::string::npos) << Reports[0];
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 2);
  EXPECT_FALSE(std::filesystem::exists(Dir / "build.1.log5"));
}

TEST_F(LogArchive, KeepsTheLogOfTheNewestBuildsAndTheHistoryOfAll) {
  Archive->SetMaxEntries(2);
  for (int i = 0; i < 4; ++i) RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 2);
  EXPECT_EQ(Archive->GetBuildHistoryIDs(false, true).size(), 2u);
  auto all = Archive->GetBuildHistoryIDs(true, true);
  ASSERT_EQ(all.size(), 4u);
  EXPECT_EQ(all[0], LatestBuildID());
  EXPECT_EQ(Messages(all[1], 1), "hello|");
  EXPECT_EQ(Messages(all[2], 1), "");
  auto old = Archive->GetBuildHistoryItemByID(all[2]);
  EXPECT_TRUE(old->Deleted);
  EXPECT_EQ(old->TotalActions, 1);

  // The newest id is never given again, or an older build would become the latest.
  Archive->DeleteBuildLog(all[0]);
  RunBuild();
  EXPECT_GT(Archive->GetLatestBuildHistoryItem()->LogID, Archive->GetBuildHistoryItemByID(all[1])->LogID);
  Archive->PackLogfile();
  EXPECT_EQ(Messages(LatestBuildID(), 1), "hello|");
}

TEST_F(LogArchive, ABuildAfterAClockWasPutBackIsStillTheNewest) {
  Archive->SetMaxEntries(2);
  for (int i = 0; i < 3; ++i) {
    RunBuild();
    Time.Value -= 0.1;
  }
  const std::string newest = Archive->GetBuildHistoryIDs(true, true).front();
  EXPECT_EQ(Messages(newest, 1), "hello|");
  EXPECT_EQ(LatestBuildID(), newest);
}

TEST_F(LogArchive, WritesNothingWhileItIsReadOnlyOrSwitchedOff) {
  IsDisabled = true;
  RunBuild();
  IsDisabled = false;
  std::filesystem::permissions(File, std::filesystem::perms::owner_read);
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 0);
  std::filesystem::permissions(File, std::filesystem::perms::owner_write, std::filesystem::perm_options::add);
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 1);
  EXPECT_EQ(Error, "");
}

// ---- The file --------------------------------------------------------------------------------------------------------------------------

TEST_F(LogArchive, ADamagedFileIsSetAsideAndReplaced) {
  Archive->Close();
  WriteAll(File, std::string(5000, 'x'));
  WriteAll(Dir / "build.1.log5", "an older one");
  ASSERT_TRUE(Archive->Open(File, false));
  EXPECT_EQ(ReadAll(Dir / "build.2.log5"), std::string(5000, 'x'));
  ASSERT_EQ(Reports.size(), 1u);
  EXPECT_NE(Reports[0].find("The log file build.log5 is corrupt."), std::string::npos) << Reports[0];
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 1);
}

TEST_F(LogArchive, AJournalThatSomebodyPutsBesideItDeletesNoFile) {
  RunBuild();
  Archive->Close();
  const std::string mark = "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";
  const auto number = [](uint32_t value) {
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8) bytes += char(value >> shift);
    return bytes;
  };
  const std::string victim = Dir / "precious";
  WriteAll(victim, "x");
  uint32_t sum = 0;
  for (const char sign : victim) sum += uint32_t(int(sign));
  std::string journal = mark + number(0) + number(0) + number(1) + number(512) + number(8192);  // no page, and behind them the name
  journal.resize(512);
  journal += number(0x40000000 / 8192 + 1) + victim + number(uint32_t(victim.size())) + number(sum) + mark;
  WriteAll(File + "-journal", journal);
  ASSERT_TRUE(Archive->Open(File, false));
  EXPECT_TRUE(std::filesystem::exists(victim));
  EXPECT_EQ(Archive->GetLogCount(), 1);
}

TEST_F(LogArchive, AFileWithDamagedTablesIsSetAsideToo) {
  RunBuild();
  Archive->Close();
  TDatabase(File, TDatabase::Exclusive).Execute("ALTER TABLE MwBuildHistory RENAME COLUMN TotalActions TO TotalActionr");
  ASSERT_TRUE(Archive->Open(File, false));
  EXPECT_TRUE(std::filesystem::exists(Dir / "build.1.log5"));
  RunBuild();
  EXPECT_EQ(Archive->GetLatestBuildHistoryItem()->TotalActions, 1);
}

TEST_F(LogArchive, ARunThatFindsTheFileDamagedIsInTheNewOne) {
  RunBuild();
  Archive->Close();
  int64_t page = 0;
  {
    TDatabase database(File, TDatabase::Exclusive);
    TStatement rows = database.Prepare("SELECT rootpage FROM sqlite_master WHERE name = 'Log'");
    if (rows.Open().Next()) page = rows.Int(0);
  }
  ASSERT_GT(page, 1);
  WriteAll(File, ReadAll(File).replace(size_t(page - 1) * 4096, 4096, 4096, '\0'));
  ASSERT_TRUE(Archive->Open(File, false));  // nothing has read that page yet
  RunBuild();
  EXPECT_TRUE(std::filesystem::exists(Dir / "build.1.log5"));
  EXPECT_TRUE(Receiver->GetHasBuild());
  EXPECT_EQ(Messages(LatestBuildID(), 1), "hello|");
  EXPECT_EQ(Reports.size(), 1u);
}

TEST_F(LogArchive, DamageInAnOldBuildCostsTheNewOneNothing) {
  Archive->SetMaxEntries(2);
  StartBuild();
  Start(1);
  for (int i = 0; i < 200; ++i) Say(1, "old line " + std::string(500, 'x'));
  End(1);
  EndBuild();
  RunBuild();
  Archive->Close();
  std::string bytes = ReadAll(File);
  const size_t page = bytes.find("old line ", bytes.size() / 2) / 8192;
  WriteAll(File, bytes.replace(page * 8192, 8192, 8192, '\xFF'));
  ASSERT_TRUE(Archive->Open(File, false));
  RunBuild();
  EXPECT_TRUE(std::filesystem::exists(Dir / "build.1.log5"));
  EXPECT_EQ(Reports.size(), 1u);
  EXPECT_EQ(Messages(LatestBuildID(), 1), "hello|");
  EXPECT_FALSE(Receiver->GetIsIncomplete());
}

TEST_F(LogArchive, ABuildIsWrittenThoughAnOldOneCannotGo) {
  Archive->SetMaxEntries(1);
  RunBuild();
  Archive->Close();
  TDatabase(File, TDatabase::Exclusive)
      .Execute("CREATE TRIGGER Full BEFORE DELETE ON MwMessages BEGIN SELECT RAISE(ABORT, 'as on a disk that is nearly full'); END");
  Archive->Open(File, false);
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 2);
  EXPECT_EQ(Messages(LatestBuildID(), 1), "hello|");
  EXPECT_FALSE(Receiver->GetIsIncomplete());
}

TEST_F(LogArchive, AFileThatHasBecomeNearlyEmptyShrinks) {
  RunBuild();
  Archive->Close();
  TDatabase(File, TDatabase::Exclusive)
      .Execute(
          "PRAGMA synchronous=OFF; INSERT INTO MwMessages(ParentID, Message) VALUES(0, zeroblob(80000000)); DELETE FROM MwMessages WHERE ParentID = 0");
  Archive->Open(File, false);
  RunBuild();
  EXPECT_LT(std::filesystem::file_size(File), 1'000'000u);
  EXPECT_EQ(Archive->GetLogCount(), 2);
}

TEST_F(LogArchive, ABuildThatDeletesItsLogKeepsIt) {
  RunBuild();
  std::filesystem::permissions(File, std::filesystem::perms(0640));
  for (const char* found : {"", "its older state", "somebody has put something else there"}) {
    StartBuild();
    Flush();
    const std::string state = ReadAll(File);
    std::filesystem::remove(File);
    if (*found) WriteAll(File, *found == 'i' ? state : found);
    EndBuild();
  }
  EXPECT_EQ(Archive->GetLogCount(), 4);
  EXPECT_EQ(Archive->GetFileName(), Dir / "build - parallel 2.log5");
  EXPECT_EQ(std::filesystem::status(Archive->GetFileName()).permissions(), std::filesystem::perms(0640));
  EXPECT_TRUE(ReadAll(File).starts_with("somebody"));
}

// It is sound, so it stays where it is.
TEST_F(LogArchive, AFileInUseIsNeitherOpenedNorMoved) {
  RunBuild();
  auto second = std::make_shared<TMwLogArchive>();
  EXPECT_THROW(second->Open(File, false), EDatabaseError);
  EXPECT_EQ(second->GetErrorMessage(), "Log file is locked by another Corvane instance");
  EXPECT_FALSE(second->GetIsOpen());
  std::string reason;
  EXPECT_FALSE(IsLogFileWritable(File, reason));
  EXPECT_EQ(reason, "Log file is locked by another Corvane instance");
  EXPECT_FALSE(std::filesystem::exists(Dir / "build.1.log5"));

  RunBuild();  // the question did not take the lock away
  EXPECT_THROW(second->Open(File, false), EDatabaseError);
  Archive->Close();
  EXPECT_TRUE(second->Open(File, false));
  EXPECT_EQ(second->GetLogCount(), 2);
}

// Its mode doesn't tell: others may write it, this user may not.
TEST_F(LogArchive, AFileThatThisUserMayNotWriteIsNotOpened) {
  RunBuild();
  Archive->Close();
  std::filesystem::permissions(File, std::filesystem::perms(0466));
  const uid_t user = geteuid(), nobody = 65534;
  if (user == 0) {  // the administrator may write any file
    for (const std::string& path : {Dir.Path.string(), File}) ASSERT_EQ(chown(path.c_str(), nobody, gid_t(-1)), 0);
    ASSERT_EQ(seteuid(nobody), 0);
  }
  std::string reason;
  EXPECT_FALSE(IsLogFileWritable(File, reason));
  EXPECT_THROW(Archive->Open(File, false), EDatabaseError);
  ASSERT_EQ(seteuid(user), 0);
  EXPECT_NE(reason.find(File + " : Permission denied"), std::string::npos) << reason;
  EXPECT_FALSE(std::filesystem::exists(Dir / "build.1.log5"));
}

TEST_F(LogArchive, AFileOfAnotherKindIsLeftAlone) {
  WriteAll(Dir / "notes.txt", "mine");
  EXPECT_THROW(Archive->Open(Dir / "notes.txt", false), Exception);
  EXPECT_EQ(Archive->GetErrorMessage(), "Log files must have extension : .log5");
  EXPECT_THROW(Archive->Open(" ", false), Exception);
  EXPECT_EQ(ReadAll(Dir / "notes.txt"), "mine");
  EXPECT_TRUE(Reports.empty());
}

TEST_F(LogArchive, SaveAsGoesOnWithTheCopy) {
  RunBuild();
  WriteAll(Dir / "taken.log5", "x");
  EXPECT_THROW(Archive->SaveAs(Dir / "taken.log5", false), Exception);
  WriteAll(Dir / "notes.txt", "mine");
  EXPECT_THROW(Archive->SaveAs(Dir / "notes.txt", true), Exception);
  EXPECT_EQ(ReadAll(Dir / "notes.txt"), "mine");
  EXPECT_EQ(Archive->GetFileName(), File);
  ASSERT_TRUE(Archive->SaveAs(Dir / "copy (1).log5", false));
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 2);
  auto other = std::make_shared<TMwLogArchive>();
  other->Open(Dir / "used.log5", false);
  EXPECT_THROW(Archive->SaveAs(Dir / "used.log5", true), Exception);
  ASSERT_TRUE(Archive->SaveAs(Dir / "copy (1).log5", false));
  EXPECT_FALSE(Archive->GetIsOpen());

  ASSERT_TRUE(Archive->Open(File, false));
  EXPECT_EQ(Archive->GetLogCount(), 1);
  StartBuild();
  Flush();
  EXPECT_THROW(Archive->SaveAs(Dir / "other.log5", true), Exception);
  EXPECT_TRUE(Archive->GetIsOpen());
}

TEST_F(LogArchive, AnOlderLayoutIsBroughtUpToDate) {
  RunBuild();
  Archive->Close();
  {
    TDatabase database(File, TDatabase::Exclusive);
    database.Execute("ALTER TABLE Log DROP COLUMN HasChildErrors; DROP TABLE MwBuildHistory; UPDATE MwAdmin SET IntValue = 108");
  }
  std::vector<int> progress;
  ASSERT_TRUE(Archive->Open(File, false, [&](const std::string&, int percent, bool) { progress.push_back(percent); }));
  EXPECT_EQ(progress, (std::vector{0, 100}));
  RunBuild();
  EXPECT_EQ(Archive->GetLogCount(), 1);
  Archive->Close();
  progress.clear();
  Archive->Open(File, false, [&](const std::string&, int percent, bool) { progress.push_back(percent); });
  EXPECT_TRUE(progress.empty());
}

// The process is killed while it is silent: what it logged more than two seconds ago is there, and the archive opens.
TEST_F(LogArchive, AKilledRunLeavesAllButTheLastTwoSeconds) {
  Archive->Close();
  pid_t child = fork();
  if (child == 0) {
    TTestLog log;
    log.Archive->Open(File, false);
    log.StartBuild();
    log.Start(1);
    log.Say(1, "kept");
    log.Flush();
    std::this_thread::sleep_for(std::chrono::milliseconds(2400));
    log.Say(1, "young");
    log.Flush();
    std::filesystem::remove_all(log.Dir.Path);
    kill(getpid(), SIGKILL);
  }
  waitpid(child, nullptr, 0);
  ASSERT_TRUE(Archive->Open(File, false));
  EXPECT_TRUE(Reports.empty());
  ASSERT_EQ(Archive->GetLogCount(), 1);
  const std::string killed = LatestBuildID();
  EXPECT_EQ(Messages(killed, 1), "kept|");
  RunBuild();
  EXPECT_EQ(Archive->GetBuildHistoryItemByID(killed)->GetRunTime(), TDateTime{0}) << "it runs no longer";
  EXPECT_FALSE(Archive->GetBuildHistoryItemByID(killed)->Result);
  EXPECT_TRUE(Archive->GetLatestBuildHistoryItem()->Result);
}

// What a killed process leaves behind is what a copy of the file holds.
TEST_F(LogArchive, ARunIsInTheHistoryFromItsFirstMoment) {
  StartBuild();
  Flush();
  std::filesystem::copy(File, Dir / "copy.log5");
  auto copy = std::make_shared<TMwLogArchive>();
  copy->Open(Dir / "copy.log5", false);
  EXPECT_EQ(copy->GetLogCount(), 1);
}

TEST_F(LogArchive, ATerminatedBuildIsMarked) {
  StartBuild();
  Start(1);
  Flush();
  Archive->Receiver_TerminateBuildNOW();
  auto build = Archive->GetLatestBuildHistoryItem();
  EXPECT_FALSE(build->Result);
  EXPECT_EQ(build->EndTime, TDateTime{2});
  EXPECT_EQ(build->GetRunTime(), TDateTime{0});
  EXPECT_EQ(Archive->GetLogsForAction(build->BuildID, ActionID(1)).at(0).GetRunTime(), TDateTime{0});
}

// ---- The receiver ----------------------------------------------------------------------------------------------------------------------

TEST_F(LogArchive, AnExportOfTheRunningBuildHoldsAllThatWasLogged) {
  EXPECT_FALSE(Receiver->WaitForExportReady());
  StartBuild();
  Start(1);
  for (int i = 0; i < 50; ++i) Say(1, "line");
  EXPECT_TRUE(Receiver->WaitForExportReady());
  EXPECT_FALSE(Receiver->GetFinished());
  EXPECT_EQ(Messages(LatestBuildID(), 1).size(), 50 * std::string("line|").size());
  EndBuild();
  EXPECT_TRUE(Receiver->GetFinished());
  EXPECT_FALSE(Receiver->WaitForExportReady());
  IsDisabled = true;
  StartBuild();
  EXPECT_FALSE(Receiver->WaitForExportReady()) << "the latest build of the archive is another one";
}

TEST_F(LogArchive, ARunThatCannotBeWrittenIsNotTakenForTheOneBefore) {
  RunBuild();
  EXPECT_TRUE(Receiver->GetHasBuild());
  Archive->Close();
  TDatabase(File, TDatabase::Exclusive).Execute("CREATE TRIGGER Full BEFORE INSERT ON Log BEGIN SELECT RAISE(ABORT, 'full'); END");
  Archive->Open(File, false);
  StartBuild();
  EXPECT_FALSE(Receiver->WaitForExportReady());
  EndBuild();
  EXPECT_FALSE(Receiver->GetHasBuild());
  EXPECT_EQ(Reports.size(), 1u);
}

// The disk is full only while nothing but the commit in time writes to it.
TEST_F(LogArchive, ARunWhoseCommitFailedHasAnIncompleteLog) {
  RunBuild();
  EXPECT_FALSE(Receiver->GetIsIncomplete());
  StartBuild();
  Start(1);
  Say(1, "lost");
  Flush();
  rlimit room;
  getrlimit(RLIMIT_FSIZE, &room);
  const auto onNoRoom = signal(SIGXFSZ, SIG_IGN);
  const rlimit none{0, room.rlim_max};
  setrlimit(RLIMIT_FSIZE, &none);
  for (int i = 0; i < 500 && !Archive->GetIsIncomplete(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  setrlimit(RLIMIT_FSIZE, &room);
  signal(SIGXFSZ, onNoRoom);
  End(1);
  EndBuild();
  EXPECT_TRUE(Receiver->GetIsIncomplete());
  EXPECT_TRUE(Archive->GetLatestBuildHistoryItem()->Incomplete);
  EXPECT_TRUE(Archive->GetLatestBuildHistoryItem()->Result);
  RunBuild();
  EXPECT_FALSE(Receiver->GetIsIncomplete());
  EXPECT_FALSE(Archive->GetLatestBuildHistoryItem()->Incomplete);
}

TEST_F(LogArchive, ADeletionOnAFullDiskDeletesNothing) {
  StartBuild();
  Start(1);
  for (int line = 0; line < 2000; ++line) Say(1, "a line of some length, so that the run has many pages");
  End(1);
  EndBuild();
  const std::string build = LatestBuildID();
  const size_t before = Messages(build, 1).size();
  rlimit room;
  getrlimit(RLIMIT_FSIZE, &room);
  const auto onNoRoom = signal(SIGXFSZ, SIG_IGN);
  const rlimit little{20'000, room.rlim_max};
  setrlimit(RLIMIT_FSIZE, &little);
  EXPECT_THROW(Archive->DeleteBuildLog(build), EDatabaseError);
  setrlimit(RLIMIT_FSIZE, &room);
  signal(SIGXFSZ, onNoRoom);
  Archive->Close();
  Archive->Open(File, false);
  EXPECT_EQ(Messages(build, 1).size(), before);
  EXPECT_FALSE(Archive->GetBuildHistoryItemByID(build)->Deleted);
  Archive->DeleteBuildLog(build);
  EXPECT_TRUE(Archive->GetBuildHistoryItemByID(build)->Deleted);
}

// Else it would be taken for the running one whenever a run holds the log.
TEST_F(LogArchive, AKilledBuildWhoseLogIsDeletedHasEnded) {
  StartBuild();
  Flush();
  const std::string build = LatestBuildID();
  Archive->Close();
  Archive->Open(File, false);
  Archive->DeleteBuildLog(build);
  EXPECT_TRUE(Archive->GetBuildHistoryItemByID(build)->GetWasTerminated());
}

TEST_F(LogArchive, AGroupTakesTheTagOfItsEnd) {
  StartBuild();
  Start(1);
  StartGroup(1, "outer");
  StartGroup(1, "inner");
  EndGroup(1, TStatusTag::Error);
  EndGroup(1, TStatusTag::Warning);
  EndGroup(1);  // one too many
  EndBuild();
  auto row = Archive->GetLogsForAction(LatestBuildID(), ActionID(1)).at(0);
  std::string rows;
  for (auto& m : Archive->GetMessagesForLogItem(LatestBuildID(), row.LogID)) rows += m.Text + " " + EnumName(m.StatusTag) + "|";
  EXPECT_EQ(rows, "@STARTGROUP@1@outer Warning|@STARTGROUP@1@inner Error|@ENDGROUP Error|@ENDGROUP Warning|@ENDGROUP Information|");
}

}  // namespace
}  // namespace Brantex
