#include "Core/Logging/LogExporter.h"

#include "Core/Logging/TestLog.h"
#include "Core/Utils/SystemInfo.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

using O = TMwLogExportOption;
const TMwLogExportOptions whole{O::eoIncludeActionOutput, O::eoIncludeActionType, O::eoIncludeActionStartTime, O::eoIncludeXMLRoot};

struct LogExport : ::testing::Test, TTestLog {
  std::string Export(TExportFormat format, TMwLogExportOptions options) {
    std::string file = Dir / "export";
    EXPECT_TRUE(Archive->ExportBuildLog(format, LatestBuildID(), "", "/p/demo.cvp5", file, options));
    return ReadAll(file);
  }
  // The names of the elements that an export holds, with their depth as blanks.
  static std::string Outline(const TXmlNode& node, const std::string& margin = "") {
    std::string text;
    for (const TXmlNode& child : node.Elements()) {
      if (child.Name() == "action" || child.Name() == "actionlist")
        text += margin + child.Attribute("name") + "\n" + Outline(child, margin + " ");
    }
    return text;
  }
  std::string Outline(TMwLogExportOptions options) { return Outline(TXmlDocument::FromText(Export(TExportFormat::efXML, options)).Root()); }
  std::string Fragment(const std::string& file) { return Outline(TXmlDocument::FromText("<x>" + ReadAll(file).substr(3) + "</x>").Root()); }
};

TEST_F(LogExport, WritesXmlAsReadersKnowIt) {
  StartBuild("/p/a&b.cvp5");
  Start(1);
  Say(1, "careful <1>", TStatusTag::Warning);
  Say(1, "fine ]]> \x01", TStatusTag::Success);
  StartGroup(1, "Console");
  Say(1, "alone");
  EndGroup(1);
  StartGroup(1, "open \"end\"");
  End(1);
  EndBuild();
  std::string text = Export(TExportFormat::efXML, whole);
  std::string id = "id=\"" + NewGUIDString() + "\"";  // only its length counts
  for (size_t at = 0; (at = text.find(" id=\"{", at)) != std::string::npos; ++at) text.replace(at + 1, id.size(), "id=\"?\"");
  const std::string list = cMainList, action = ActionID(1);
  // clang-format off
  EXPECT_EQ(text,
            "\xEF\xBB\xBF<?xml version = \"1.0\" encoding=\"UTF-8\"?>\r\n"
            "<mw6log computerName=\"" + TOSInfo::GetComputerName() + "\" ipAddress=\"" + TOSInfo::GetIPAddress() +
                "\" datetime=\"20240305000000\" starttime=\"20240305100000\" endtime=\"20240305100011\" runtime=\"18991230000011\""
                " elapsedtime=\"00h00m11s\" result=\"1\" filename=\"/p/demo.cvp5\" projectname=\"/p/a&amp;b.cvp5\" >\r\n"
                "  <actionlist name=\"Default\" datetime=\"20240305000000\" starttime=\"20240305100001\" endtime=\"20240305100010\""
                " runtime=\"18991230000009\" instanceid=\"" + list + "1\" result=\"1\" childerrors=\"0\" >\r\n"
                "    <action name=\"action 1\" actionname=\"Demo\" actiontype=\"TMwDemoAction\" datetime=\"20240305000000\""
                " starttime=\"20240305100002\" endtime=\"20240305100009\" runtime=\"18991230000007\" status=\"5\" statusText=\"Completed\""
                " actionid=\"" + action + "\" originalactionid=\"" + action + "\" instanceid=\"" + action + "1\" result=\"1\" childerrors=\"0\" >\r\n"
                "      <message status=\"2\" statusText=\"Warning\"  ><![CDATA[careful <1>\r\n"
                "fine ]>  ]]>\r\n"
                "      </message>\r\n"
                "      <messagegroup title=\"Console\" status=\"0\" statusText=\"Information\"  id=\"?\" >\r\n"
                "        <message status=\"0\" statusText=\"Information\"  ><![CDATA[alone]]></message>\r\n"
                "      </messagegroup>\r\n"
                "      <messagegroup title=\"open &quot;end&quot;\" status=\"0\" statusText=\"Information\"  id=\"?\" >\r\n"
                "      </messagegroup>\r\n"
                "    </action>\r\n"
                "  </actionlist>\r\n"
                "</mw6log>\r\n");
  // clang-format on
}

TEST_F(LogExport, WritesText) {
  StartBuild();
  Start(1);
  StartGroup(1, "Console");
  Say(1, "one\ntwo");
  Say(1, "");
  EndGroup(1);
  Start(2, 1);
  End(2, TMwActionStatus::bsErrorIgnored);
  End(1);
  Time.Value += 25 / 24.0;
  EndBuild();
  EXPECT_EQ(Export(TExportFormat::efText, whole),
            "\xEF\xBB\xBF"
            "Corvane Project : /p/demo.cvp5\n"
            "Start Time : 2024-03-05 10:00:00\n"
            "[10:00:01]  Action List : Default\n"
            "[10:00:02]    Action : action 1 [Completed]\n"
            "              Console\n"
            "              one\n"
            "              two\n"
            "[10:00:07]      Action : action 2 [Error Ignored]\n"
            "Result : Succeeded\n"
            "\n"
            "Elapsed Time : 25 hrs, 0 min, 11 sec.\n");
}

TEST_F(LogExport, AKilledRunHasNotSucceeded) {
  StartBuild();
  Start(1);
  End(1);
  Start(2);
  Flush();
  const TXmlNode log = TXmlDocument::FromText(Export(TExportFormat::efXML, {O::eoIncludeXMLRoot, O::eoNobodyRuns})).Root();
  EXPECT_EQ(log.Attribute("result") + log.SelectFirst("actionlist").Attribute("result"), "00");
  EXPECT_EQ(log.SelectFirst("//action[@name='action 1']").Attribute("result"), "1");
  EXPECT_EQ(log.SelectFirst("//action[@name='action 2']").Attribute("result"), "0");
}

TEST_F(LogExport, ChoosesTheRows) {
  StartBuild();
  Start(1);
  Start(2, 1, 1, true);
  Start(3, 2);
  End(3);
  End(2);
  End(1);
  Start(4);
  Start(5, 4, 1, true);
  End(5, TMwActionStatus::bsError);
  End(4);
  EndBuild();
  struct {
    const char* What;
    TMwLogExportOptions Options;
    std::string Rows;
  } cases[] = {
      {"a hidden action goes with its children, unless it failed", {O::eoIncludeXMLRoot}, "Default\n action 1\n action 4\n  action 5\n"},
      {"all", {O::eoIncludeXMLRoot, O::eoIncludeHiddenActions}, "Default\n action 1\n  action 2\n   action 3\n action 4\n  action 5\n"},
      {"what failed, below the list only", {O::eoIncludeXMLRoot, O::eoErrorActionsOnly}, "Default\n action 5\n"},
  };
  for (auto& c : cases) EXPECT_EQ(Outline(c.Options), c.Rows) << c.What;
}

TEST_F(LogExport, WritesOneListOrAction) {
  const std::string inner = "{30000000-0000-4000-8000-000000000000}";
  StartBuild();
  Start(1);
  for (int run = 1; run <= 2; ++run) {
    Send(TCoreActionListStartMessage{.TargetCurrentID = inner,
                                     .ActionListInstance = run,
                                     .ActionListName = "Inner",
                                     .ParentActionID = ActionID(1),
                                     .ParentActionInstance = 1});
    Send(TCoreActionStartMessage{.ActionID = ActionID(2),
                                 .ActionInstance = run,
                                 .ActionLogTitle = "in " + std::to_string(run),
                                 .TargetCurrentID = inner,
                                 .TargetInstance = run});
  }
  Flush();
  std::string file = Dir / "part", build = LatestBuildID();
  auto archive = Archive.get();
  const auto heading = [&] {
    archive->ExportBuildLogTarget(TExportFormat::efHTML, build, "", "", inner, file, {O::eoIncludeXMLRoot});
    const std::string page = ReadAll(file);
    return page.substr(page.find("<title>") + 7, 9);
  };
  EXPECT_EQ(heading(), "Running a");
  for (int run = 1; run <= 2; ++run)
    Send(TCoreActionListEndMessage{.TargetCurrentID = inner, .ActionListInstance = run, .ActionListResult = true});
  Flush();
  EXPECT_EQ(heading(), "Succeeded") << "the run goes on";
  EndBuild();
  archive->ExportBuildLogTarget(TExportFormat::efXML, build, "", "", inner, file, {});
  EXPECT_EQ(Fragment(file), "Inner\n in 1\nInner\n in 2\n") << "each once, although both have the same parent";
  archive->ExportBuildLogTarget(TExportFormat::efText, build, "", "", inner, file, {});
  EXPECT_EQ(Text::SplitLines(ReadAll(file)).size(), 2u) << "text begins below the list";
  archive->ExportBuildLogAction(TExportFormat::efXML, build, "", "", ActionID(2), true, file, {});
  EXPECT_EQ(Fragment(file), "in 1\nin 2\n");
  archive->ExportBuildLogAction(TExportFormat::efXML, build, "", "", ActionID(1), false, file, {});
  EXPECT_EQ(Fragment(file), "action 1\n");

  std::string chosen;
  ASSERT_TRUE(archive->ExportBuildLog(TExportFormat::efXML, build, "", "", chosen, whole));
  EXPECT_EQ(std::filesystem::status(chosen).permissions() & std::filesystem::perms::all, std::filesystem::perms(0600));
  std::filesystem::remove(chosen);
}

// The names of action types and ids may come from others.
TEST_F(LogExport, EscapesEveryAttribute) {
  const std::string name = "a\" b='<&>'";
  StartBuild();
  Send(TCoreActionStartMessage{
      .ActionID = name, .ActionInstance = 1, .ActionClassName = name, .OriginalActionID = name, .TargetCurrentID = cMainList});
  EndBuild();
  TXmlNode action = TXmlDocument::FromText(Export(TExportFormat::efXML, whole)).SelectFirst("//action");
  EXPECT_EQ(action.Attribute("actiontype"), name);
  for (const char* id : {"actionid", "originalactionid"}) EXPECT_EQ(action.Attribute(id), Text::Upper(name));
}

// The run goes on and so does its log.
TEST_F(LogExport, AFailedExportHarmsNothing) {
  StartBuild();
  Start(1);
  Flush();
  std::string file = Dir / "missing/x.xml", build = LatestBuildID();
  EXPECT_THROW(Archive->ExportBuildLog(TExportFormat::efXML, build, "", "", file, whole), ExportIOException);
  EXPECT_THROW(Archive->ExportBuildLog(TExportFormat::efHTML, build, "", "", file, whole), ExportIOException);
  Say(1, "still here");
  EndBuild();
  EXPECT_NE(Export(TExportFormat::efXML, whole).find("still here"), std::string::npos);
}

}  // namespace
}  // namespace Brantex
