#include "Core/Options/Service.h"
#include "PlugIns/Internet/TestServers.h"
#include "PlugIns/Internet/WinSCPAction.h"

namespace Brantex {
namespace {

using Test::TTestPeer;
using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

struct TConsoleActionsTest : Test::TInternetPackageTest {};

// ---- Telnet Client ---------------------------------------------------------------------------------------------------------------------

TEST_F(TConsoleActionsTest, AConsoleIsAnsweredWhenItAsks) {
  TTestPeer server("telnet");
  const std::string action =
      "telnet.client host=127.0.0.1 username=anna port=" + server.Port() + " encryptedpassword=" + Secret("Kolibri-77") + "\n";
  const std::string log = Log(action +
                              "  telnet.scriptitem waitfor=Όνομα: sendtext=@UserName waittimeout=10000\n"
                              "  telnet.scriptitem waitfor=a{b: sendtext=@password waittimeout=10000\n"
                              "  telnet.scriptitem waitfor=\"$ \" sendtext=restart waittimeout=10000 failiftimedout=true\n");
  EXPECT_THAT(log, AllOf(HasSubstr("STATUS: Found \"Όνομα:\"\n\n>> anna\n"), HasSubstr("<< Word for ab:\n"), HasSubstr(">> @PASSWORD\n"),
                         Not(HasSubstr("Kolibri")), EndsWith("ok")));
  EXPECT_THAT(server.Said(), HasSubstr("fffd01fffc18"));  // the server may echo, but is told nothing of a terminal
  EXPECT_THAT(server.Said(), HasSubstr("done: restart"));
}

TEST_F(TConsoleActionsTest, NothingIsSentToAConsoleThatHasGone) {
  TTestPeer server("telnet", {"gone"});
  EXPECT_THAT(Log("telnet.client host=127.0.0.1 port=" + server.Port() +
                  "\n  telnet.scriptitem waitfor=Όνομα: sendtext=anna waittimeout=10000\n"
                  "  telnet.scriptitem waitfor=a{b: sendtext=wrong waittimeout=10000\n"
                  "  telnet.scriptitem waitfor=ready: sendtext=deploy waittimeout=5000\n"),
              EndsWith("! STATUS: Error Sending script text\nfailed"));
}

TEST_F(TConsoleActionsTest, WhatDoesNotComeInTimeFailsWhenItMust) {
  TTestPeer server("telnet");
  const std::string action = "telnet.client host=127.0.0.1 port=" + server.Port() + "\n  telnet.scriptitem waitfor=never waittimeout=100 ";
  EXPECT_THAT(Log(action + "failiftimedout=true\n"), EndsWith("STATUS: Timed out waiting for \"never\"\nfailed"));
  EXPECT_THAT(Log(action), EndsWith("STATUS: Timed out waiting for \"never\"\n\nok"));
  EXPECT_EQ(Log(action + "enabled=false"), "! No line of the script is enabled\nfailed");
  const auto start = std::chrono::steady_clock::now();
  Run(action + "\n  telnet.scriptitem waitfor=never waittimeout=60000", [](TProjectRunner& runner) {
    AwaitAction(runner);
    runner.Terminate();
  });
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

// ---- NNTP News Post --------------------------------------------------------------------------------------------------------------------

TEST_F(TConsoleActionsTest, AnArticleIsPostedWhole) {
  TTestPeer server("nntp", {"auth"});
  WriteAll("a.txt", "attached");
  const std::string action =
      "action.nntp.post newsserver=127.0.0.1 groups=\"a.b, c.d\" subject=Größe sendername=Jürgen emailaddress=j@here "
      "body=\".\\n..ü\" attachments=a.txt login=true username=anna port=" +
      server.Port() + " token=";
  EXPECT_THAT(Log(action + Secret("wrong")), HasSubstr("! Error posting message : 481 no\nfailed"));
  EXPECT_THAT(Log(action + Secret("Kolibri-77")), AllOf(EndsWith("240 posted\nok"), Not(HasSubstr("Kolibri"))));
  EXPECT_EQ(server.Digest(),
            "From: Jürgen <j@here>\nNewsgroups: a.b,c.d\nSubject: Größe\n[multipart/mixed]\n[text/plain utf-8]\n.\n..ü\n"
            "[text/plain a.txt <a.txt>]\nattached\n");
}

TEST_F(TConsoleActionsTest, AnArticleThatIsRefusedFails) {
  TTestPeer server("nntp", {"closed"});
  EXPECT_THAT(Log("action.nntp.post newsserver=127.0.0.1 groups=a subject=s sendername=j emailaddress=j@here body=b port=" + server.Port()),
              EndsWith("! Error posting message : 440 posting is not allowed\nfailed"));
}

TEST_F(TConsoleActionsTest, AServerThatSaysNothingIsLeftInTime) {
  TTestPeer server("telnet");  // begins a line, and waits
  EXPECT_THAT(Log("action.nntp.post newsserver=127.0.0.1 groups=a subject=s sendername=j emailaddress=j@here body=b timeout=1 port=" +
                  server.Port()),
              EndsWith("! Error posting message : The server does not answer\nfailed"));
}

TEST_F(TConsoleActionsTest, OnlyTheAnswerSaysWhetherAnArticleIsPosted) {
  TTestPeer server("nntp", {"gone"});
  const std::string action = "action.nntp.post groups=a subject=s sendername=j body=b ";
  EXPECT_THAT(Log(action + "emailaddress=j@here newsserver=127.0.0.1 port=" + server.Port()), EndsWith("240 posted\nok"));
  EXPECT_THAT(Log(action + "emailaddress=j<@here newsserver=127.0.0.1"),
              AllOf(HasSubstr("! No mail address"), Not(HasSubstr("Unhandled"))));
  EXPECT_THAT(Log(action + "emailaddress=j@here newsserver=[::1] port=1"), HasSubstr("Could not connect to [::1] on port 1"));
}

// ---- WinSCP Run Script -----------------------------------------------------------------------------------------------------------------

// In place of the client: a script that shows what it was given.
struct TWinSCPActionTest : TConsoleActionsTest {
  TWinSCPActionTest() {
    WriteAll("client",
             "#!/bin/sh\nfor a in \"$@\"; do echo \"[$a]\"; done\nenv | grep ^WINSCP_ | sort\ncat \"${3#/script=}\"\nexit ${CODE:-0}\n");
    std::filesystem::permissions("client", std::filesystem::perms(0755));
    OptionsService().Find<TWinSCPOptions>()->WinSCPLocation = Folder / "client";
  }
  ~TWinSCPActionTest() override { OptionsService().Find<TWinSCPOptions>()->WinSCPLocation = {}; }
};

TEST_F(TWinSCPActionTest, SettingsReachTheClientInItsEnvironment) {
  std::string log = Log("action.winscp.runscript hostname=here username=me protocol=SFTP port=22 encryptedpassword=" + Secret("x%%y$z$") +
                            " "
                            "arguments=\"one two\\n\\nthree\" script=\"open $WINSCP_USER$ $1$ $$ $ $\\n%V% $(V) $$(V)\"",
                        "variable name=V defaultvalue=a$b$c\n");
  log = Text::Replace(log, "\r\n", "\n");
  EXPECT_THAT(log, HasSubstr("[/nointeractiveinput]\n[/newinstance]\n[/script="));
  EXPECT_THAT(log,
              HasSubstr("[/parameter]\n[one two]\n[three]\nWINSCP_HOST=here\nWINSCP_PASSWORD=****\nWINSCP_PORT=22\nWINSCP_PROTOCOL=sftp\n"
                        "WINSCP_USER=me\n"));
  EXPECT_THAT(log, HasSubstr("open %WINSCP_USER% %1% %% $ $"));
  EXPECT_THAT(log, HasSubstr("a$b$c a$b$c $(V)"));
  EXPECT_THAT(log, EndsWith("exit\nok"));
  const std::string file = log.substr(log.find("/script=") + 8, log.find("]\n[/parameter") - log.find("/script=") - 8);
  EXPECT_FALSE(std::filesystem::exists(file)) << file;
}

TEST_F(TWinSCPActionTest, WithoutAClientTheLogSaysWhatToDo) {
  EXPECT_THAT(Log("action.winscp.runscript environmentvariables=CODE\\=1"), EndsWith("failed"));
  EXPECT_THAT(Log("action.winscp.runscript script=\"\""), EndsWith("! Script is empty\nfailed"));
  EXPECT_THAT(Log("action.winscp.runscript source=ssFile scriptfile=none"), AllOf(HasSubstr("\"none\""), Not(HasSubstr("Unhandled"))));
  OptionsService().Find<TWinSCPOptions>()->WinSCPLocation = {};
  EXPECT_THAT(Log("action.winscp.runscript"), HasSubstr("WinSCPLocation"));
}

// ---- Send ICQ Message ------------------------------------------------------------------------------------------------------------------

TEST_F(TConsoleActionsTest, AMessageToAServiceThatIsGoneFails) {
  const std::string action = "action.icq.post themessage=hello cookie=" + Secret("secret") + " ";
  EXPECT_EQ(Log(action + "icqnumber=0 toicqnumber=1"), "! Invalid ICQ Number : 0\nfailed");
  EXPECT_EQ(Log(action + "icqnumber=5 toicqnumber=\"1\\nx\""), "! Invalid ICQ (1): x\nfailed");
  EXPECT_EQ(Log(action + "icqnumber=5 toicqnumber=1"), "! Failed to login\n! The ICQ service does not exist any more\nfailed");
}

}  // namespace
}  // namespace Brantex
