/*
 * Checks that option objects and the store beneath them keep settings intact through saving,
 * reloading, damaged files, failing writers and several processes. The fixture points both files
 * at a temporary folder, registers five option classes and collects the reported errors. Its tests
 * change live objects, save them, and then look at the file's text or reload and compare. The
 * OptionFile tests leave out the service and work on stores directly.
 */
#include "Core/Options/Service.h"

#include <sys/wait.h>

#include "Core/Options/Crypto.h"
#include "Core/Options/General.h"
#include "Core/Options/Logging.h"
#include "Core/Options/TestSettings.h"
#include "Core/Utils/ErrorReport.h"

namespace Brantex {
namespace {

using namespace std::string_view_literals;
using testing::HasSubstr;
using testing::Not;

// Stands in for a package's options: plain, encrypted and numeric values, plus an old section name
// to move from. A host of "fail" makes its saving fail on demand.
struct TServerOptions : TMwOptionsObject {
  CORVANE_CLASS(TServerOptions)
  TServerOptions()
      : TMwOptionsObject({.Name = "Server", .Key = "Server", .Category = "Test", .Type = TMwOptionType::ktUser, .OldKey = "OldServer"}) {}
  void SaveOptions(TMwOptionsStore& writer) override {
    // Raised before the base class writes anything, so the section gets no half of the new values.
    if (Host == "fail") throw Exception("no");
    TMwOptionsObject::SaveOptions(writer);
  }
  std::string Host = "localhost", Password, Notes;
  int Port = 21;
};
// clang-format off
const TClass& TServerOptions::Class() {
  static const TClass& info = Describe<TServerOptions, TMwOptionsObject>("TServerOptions")
      .Published<&TServerOptions::Host>("Host")
      .Published<&TServerOptions::Password>("Password").Encrypted()
      .Published<&TServerOptions::Notes>("Notes")
      .Published<&TServerOptions::Port>("Port");
  return info;
}
// clang-format on

struct Options : testing::Test {
  // Declared before the service because members are built in this order: the folders must be in
  // the environment before a store is opened. They are destroyed in reverse, so the temporary
  // folder outlives the live objects.
  TTestSettings Settings;
  TOptionsService Service;
  std::vector<std::string> Errors;

  void SetUp() override {
    AssignGlobalErrorReportingProcedure([this](const std::string& message) { Errors.push_back(message); });
    Service.RegisterOptions<TCryptoOptionsObject>();
    Service.RegisterOptions<TMwVariableOptions>();
    Service.RegisterOptions<TMwScriptDebuggerOptions>();
    Service.RegisterOptions<TMwLogOptions>();
    Service.RegisterOptions<TServerOptions>();
  }
  // Both steps are needed: without the first, new objects would be filled from the image in memory
  // and not from the file; without the second, the old live objects would stay.
  void Reload() {
    TMwOptionsStore::CloseFiles();
    Service.ResetRegisteredOptionsList();
  }
  // Forced, so an object that fails does not raise here, though a file that can't be written still
  // does. Without the version stamp the file's text can be compared as a whole.
  void Save() { Service.OptionsList()->SaveOptions(true, false); }
  std::string UserFile() const { return ReadAll(Settings.UserFile); }
};

TEST_F(Options, ComeBackAsTheyWereSavedAndSecretsAreNowhereInTheClear) {
  for (TCryptoAlgorithm algorithm : {TCryptoAlgorithm::Blowfish, TCryptoAlgorithm::AES256}) {
    Service.Find<TCryptoOptionsObject>()->SetDefaultCryptoAlgorithm(algorithm);
    auto server = Service.Find<TServerOptions>();
    server->Password = "s3cret-ключ";
    // Holds three kinds of line end and a line that looks like a section header. Written raw, it
    // would break the entry apart and open a second [Server].
    server->Notes = "one\r\ntwo\nthree\r[Server]";
    server->Port = 2121;
    Service.Find<TMwLogOptions>()->IncludeOtherXMLOptions->SetText("a=1\r\nb=\"2 3\"\t4\r\n");
    EXPECT_TRUE(Service.OptionsList()->IsModified());
    Save();
    EXPECT_FALSE(Service.OptionsList()->IsModified());
    for (const std::string& text : {UserFile(), ReadAll(Settings.MachineFile)}) EXPECT_THAT(text, Not(HasSubstr("s3cret")));
    EXPECT_EQ(std::filesystem::status(Settings.UserFile).permissions(), std::filesystem::perms(0600));

    Reload();
    server = Service.Find<TServerOptions>();
    EXPECT_EQ(server->Password, "s3cret-ключ");
    EXPECT_EQ(server->Notes, "one\r\ntwo\nthree\r[Server]");
    EXPECT_EQ(server->Port, 2121);
    EXPECT_EQ(Service.Find<TMwLogOptions>()->IncludeOtherXMLOptions->Lines(), (std::vector<std::string>{"a=1", "b=\"2 3\"\t4"}));
    EXPECT_EQ(Service.Find<TCryptoOptionsObject>()->GetDefaultCryptoAlgorithm(), algorithm);
  }
}

// What older versions left.
TEST_F(Options, AnOlderSectionIsReadOnceAndMoved) {
  // Begins with a byte order mark, which must not hide the first section. The old list names
  // vsUser, which is expected to be gone after reading, while the two others stay.
  WriteAll(
      Settings.UserFile,
      "\xEF\xBB\xBF[Corvane_General]\r\nDebugDisplayScriptError=0\r\n[Variables]\r\nVariableSenseListTypes=[vsLocal,vsUser,vsProject]\r\n"
      "[IDEDesignTime]\r\nTheme=0\r\n[OldServer]\r\nHost=old\r\n");
  WriteAll(Settings.MachineFile, "[Corvane\\Logging]\nDefaultHTMLExportTemplate=mine.xsl\n");
  EXPECT_FALSE(Service.Find<TMwScriptDebuggerOptions>()->EnableScriptDebugging);
  EXPECT_EQ(Service.Find<TMwVariableOptions>()->VariableSenseListTypes,
            (TMwVariableSenseListTypes{TMwVariableSenseListType::vsLocal, TMwVariableSenseListType::vsProject}));
  EXPECT_EQ(Service.Find<TMwLogOptions>()->DefExportHtmlTheme, TLogExportHtmlTheme::Dark);
  EXPECT_EQ(Service.Find<TMwLogOptions>()->DefExportHtmlStyle, TLogExportHTMLStyle::Custom);
  EXPECT_EQ(Service.Find<TServerOptions>()->Host, "old");
  Save();
  EXPECT_THAT(UserFile(), Not(HasSubstr("Corvane_General")));
  EXPECT_THAT(UserFile(), Not(HasSubstr("OldServer")));
  // The two old sections are gone from the user's file by now, so these values can only come from
  // the new ones.
  Reload();
  EXPECT_FALSE(Service.Find<TMwScriptDebuggerOptions>()->EnableScriptDebugging);
  EXPECT_EQ(Service.Find<TServerOptions>()->Host, "old");
}

TEST_F(Options, ADamagedSectionCostsNothingElse) {
  // The sv suffix carries the length along; as a plain C string the text would end at the first
  // zero byte, before [Server].
  WriteAll(Settings.UserFile,
           "[Variables]\nVariableSenseListTypes=[vsLocal,\xFF\x01garbage\n=\n\0\0[x\n[Server]\nHost=münchen\nPort=many\n"sv);
  auto server = Service.Find<TServerOptions>();
  EXPECT_EQ(server->Host, "münchen");
  EXPECT_EQ(server->Port, 21);
  // Two settings are unreadable, yet one message comes, with a line for each.
  ASSERT_EQ(Errors.size(), 1u);
  EXPECT_THAT(Errors[0], HasSubstr("The setting VariableSenseListTypes of \"Variables\" in " + Settings.UserFile + " can't be read: "));
  EXPECT_THAT(Errors[0],
              HasSubstr("The setting Port of \"Server\" in " + Settings.UserFile + " can't be read: \"many\" is not a whole number"));
  EXPECT_THROW(server->Require({"Host", "Port"}), Exception);
  server->Port = 22;
  Save();
  EXPECT_THAT(UserFile(), HasSubstr("VariableSenseListTypes=[vsLocal,"));  // still there for whoever can mend it
  Reload();
  EXPECT_EQ(Service.Find<TServerOptions>()->Host, "münchen");
  EXPECT_EQ(Service.Find<TServerOptions>()->Port, 22);
}

// Another version may have other defaults, and another machine other folders.
TEST_F(Options, OnlyWhatWasChangedIsWritten) {
  Service.Find<TServerOptions>()->Port = 22;
  Save();
  EXPECT_EQ(UserFile(), "[Server]\nPort=22\n");
  WriteAll(Settings.UserFile, "[Server]\nHost=here\nPort=many\n");
  Reload();
  Service.Find<TServerOptions>()->Notes = "x";
  Save();
  // Port=many could not be read and was not changed, so it stays as text instead of turning into
  // the default 21.
  EXPECT_EQ(UserFile(), "[Server]\nHost=here\nPort=many\nNotes=x\n");
}

TEST_F(Options, AFileThatCannotBeReadIsToldAndLeftAlone) {
  std::filesystem::create_directories(std::filesystem::path(Settings.UserFile).parent_path());
  std::filesystem::create_symlink("/proc/self/mem", Settings.UserFile);  // opens, but gives nothing
  EXPECT_EQ(Service.Find<TServerOptions>()->Port, 21);
  ASSERT_EQ(Errors.size(), 1u);
  EXPECT_THAT(Errors[0], HasSubstr("Cannot read file \"" + Settings.UserFile));
  // Even a forced save raises: the commit reads the file again before it merges, and that fails as
  // before.
  EXPECT_THROW(Save(), EOSError);
}

TEST_F(Options, AnObjectThatFailsToSaveLosesNothing) {
  Service.Find<TServerOptions>()->Host = "before";
  Save();
  Service.Find<TServerOptions>()->Host = "fail";
  Service.Find<TMwScriptDebuggerOptions>()->OptionExplicit = true;
  try {
    // Not forced, so the failure is raised, but the other objects still get their turn, as
    // OptionExplicit shows below.
    Service.OptionsList()->SaveOptions(false, false);
    FAIL();
  } catch (const Exception& e) {
    EXPECT_EQ(e.Message(), "\r\nThe following options could not be saved: \r\nServer (failed writing to Corvane User INI)");
  }
  Reload();
  EXPECT_EQ(Service.Find<TServerOptions>()->Host, "before");
  EXPECT_TRUE(Service.Find<TMwScriptDebuggerOptions>()->OptionExplicit);
}

TEST_F(Options, WhatAnotherProcessSavedMeanwhileStays) {
  auto server = Service.Find<TServerOptions>();  // there was no file yet
  // Written behind the back of the image, which was read when there was no file. Host is unknown
  // to it, so the commit leaves theirs; Port was changed here, so 22 replaces 1.
  WriteAll(Settings.UserFile, "[Server]\nHost=theirs\nPort=1\n");
  server->Port = 22;
  Save();
  EXPECT_THAT(UserFile(), HasSubstr("Host=theirs\nPort=22\n"));
  // 21 is the default, but leaving it out would keep the 22 of the last save in the file.
  server->Port = 21;  // back to what it was at first
  Save();
  EXPECT_THAT(UserFile(), HasSubstr("Host=theirs\nPort=21\n"));
}

TEST_F(Options, AChangeThatCouldNotBeWrittenIsWrittenByTheNextSave) {
  Service.Find<TServerOptions>()->Port = 22;
  Save();
  Service.Find<TServerOptions>()->Port = 2222;
  std::filesystem::rename(Settings.UserFile, Settings.UserFile + ".away");
  std::filesystem::create_directory(Settings.UserFile);  // no file can take its place
  EXPECT_THROW(Save(), Exception);
  std::filesystem::remove(Settings.UserFile);
  std::filesystem::rename(Settings.UserFile + ".away", Settings.UserFile);
  // The failed commit left the image's record of the file at 22, so 2222 still counts as a
  // difference.
  Save();
  EXPECT_THAT(UserFile(), HasSubstr("Port=2222\n"));
}

TEST_F(Options, AreFoundByScriptsUnderTheirNameOrSection) {
  EXPECT_EQ(Service.FindScriptOptions("logging"), Service.Find<TMwLogOptions>());
  EXPECT_EQ(Service.FindScriptOptions("Encrypt"), Service.Find<TCryptoOptionsObject>());
  EXPECT_EQ(Service.FindScriptOptions("Script Opt"), nullptr);
  EXPECT_EQ(Service.FindScriptOptions(""), nullptr);
  EXPECT_EQ(Service.FindOptions("test", "server"), Service.Find<TServerOptions>());
}

// Each process changes its own value again and again; some die in the middle.
TEST(OptionFile, SurvivesProcessesThatSaveAtOnceAndOnesThatDie) {
  // The first commit creates the file before the fork. The children inherit its image, so they
  // start from the same old state and have to merge when they commit.
  TTestSettings settings;
  { TMwOptionsStore(TMwOptionType::ktUser).Commit(); }
  std::vector<pid_t> children;
  for (int process = 0; process < 6; ++process) {
    pid_t child = fork();
    if (child == 0) {
      TMwOptionsStore store(TMwOptionType::ktUser);
      store.SetKey("Shared", false);
      for (int i = 1; process >= 4 || i <= 50; ++i) {
        store.WriteInteger("Process" + std::to_string(process), i);
        store.WriteString("Filler" + std::to_string(process), std::string(5000, 'x'));
        store.Commit();
      }
      // Leaves without running the destructors and the test framework's own cleanup, which belong
      // to the parent.
      _exit(0);
    }
    children.push_back(child);
  }
  for (int process = 0; process < 6; ++process) {
    if (process == 4) {
      kill(children[4], SIGKILL);
      kill(children[5], SIGKILL);
    }
    waitpid(children[size_t(process)], nullptr, 0);
  }
  TMwOptionsStore::CloseFiles();
  TMwOptionsStore store(TMwOptionType::ktUser);
  store.SetKey("Shared", false);
  for (int process = 0; process < 4; ++process) EXPECT_EQ(store.ReadInteger("Process" + std::to_string(process), 0), 50);
  for (int process = 4; process < 6; ++process) {
    // A killed process may not have got to its first commit. Its number and filler go out in one
    // commit, so there must be both or neither.
    bool saved = store.ValueExists("Process" + std::to_string(process));
    EXPECT_EQ(store.ReadString("Filler" + std::to_string(process), "").size(), saved ? 5000u : 0u);
  }
}

TEST(OptionFile, OfOneUserIsReadByNobodyElse) {
  TTestSettings settings;
  using enum std::filesystem::perms;
  const auto rights = [&](const std::string& file) { return std::filesystem::status(file).permissions(); };
  for (const std::string& file : {settings.UserFile, settings.MachineFile}) {
    std::filesystem::create_directories(std::filesystem::path(file).parent_path());
    WriteAll(file, "[Email]\nSMTPPass=x\n");
    std::filesystem::permissions(file, owner_read | owner_write | group_read | others_read);
  }
  // Opening the stores is what takes the rights away; nothing is written. The user's file goes
  // from 0644 to 0600.
  const TMwOptionsStore user(TMwOptionType::ktUser), machine(TMwOptionType::ktMachine);
  EXPECT_EQ(rights(settings.UserFile), owner_read | owner_write) << "a file that was there, too";
  EXPECT_EQ(rights(settings.MachineFile), owner_read | owner_write | group_read | others_read) << "all users' runs need it";
}

TEST(OptionFile, SectionsNest) {
  TTestSettings settings;
  TMwOptionsStore store(TMwOptionType::ktMachine);
  EXPECT_THROW(store.ReadString("a", ""), Exception);
  store.SetKey("A", false);
  // The section is now A_B and the value lands there; after PopKey the current section is A again,
  // where n is missing.
  store.PushKey("B", false);
  store.WriteInteger("n", 1);
  store.PopKey();
  EXPECT_FALSE(store.ValueExists("n"));
  EXPECT_TRUE(store.HasKey("A_B"));
  store.PopKey();
  EXPECT_THROW(store.WriteInteger("n", 1), Exception);
}

}  // namespace
}  // namespace Brantex
