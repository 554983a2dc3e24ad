#include "Core/Logging/TestLog.h"
#include "Core/Options/Logging.h"
#include "Core/Options/TestSettings.h"

namespace Brantex {
namespace {

using O = TMwLogExportOption;

struct LogPage : ::testing::Test, TTestLog {
  std::string Xml = Dir / "log.xml";
  TLogExportSettings Settings;

  LogPage() {
    StartBuild();
    Start(1);
    Say(1, "first <line>");
    Say(1, "final words", TStatusTag::Error);
    End(1, TMwActionStatus::bsError);
    EndBuild(false, 1);
    Settings.Format = TExportFormat::efHTML;
    Settings.FileName = Dir / "page.html";
    Settings.Options = {O::eoIncludeActionOutput, O::eoIncludeHeading, O::eoIncludeSummary, O::eoIncludeSearch, O::eoIncludeXMLRoot};
    Archive->ExportBuildLog(TExportFormat::efXML, LatestBuildID(), "My \"project\"", "/p/demo.cvp5", Xml, Settings.Options);
  }
  std::string Page() {
    EXPECT_TRUE(TransformLog(Xml, Settings));
    return ReadAll(Settings.FileName);
  }
  // A stylesheet that answers the value of one parameter.
  void UseTemplateFor(const std::string& parameter) {
    Settings.HTMLStyle = TLogExportHTMLStyle::Custom;
    Settings.TemplateFile = Dir / "own.xsl";
    WriteAll(Settings.TemplateFile,
             "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'><xsl:output method='text'/><xsl:param name='" +
                 parameter + "' select=\"'none'\"/><xsl:template match='/'><xsl:value-of select='$" + parameter +
                 "'/></xsl:template></xsl:stylesheet>");
  }
};

TEST_F(LogPage, BothViewsShowTheWholeLog) {
  for (auto style : {TLogExportHTMLStyle::Flat, TLogExportHTMLStyle::Tree}) {
    Settings.HTMLStyle = style;
    std::string page = Page();
    for (const char* part : {"<title>Failed: My \"project\"</title>", "Default", "action 1", "first &lt;line&gt;", "final words",
                             "id=\"search\"", "/p/demo.cvp5"}) {
      EXPECT_NE(page.find(part), std::string::npos) << part;
    }
    EXPECT_EQ(page.find("data-theme=\""), std::string::npos) << "without a theme the reader's system decides";
  }
  Settings.HTMLTheme = TLogExportHtmlTheme::Dark;
  Settings.Options = {};
  std::string page = Page();
  EXPECT_NE(page.find("data-theme=\"Dark\""), std::string::npos);
  for (const char* part : {"id=\"search\"", "final words", "/p/demo.cvp5"}) EXPECT_EQ(page.find(part), std::string::npos) << part;
}

TEST_F(LogPage, ARunThatGoesOnHasNotSucceededYet) {
  StartBuild();
  Start(2);
  for (bool hasFailed : {false, true}) {
    if (hasFailed) End(2, TMwActionStatus::bsError);
    Flush();
    Archive->ExportBuildLog(TExportFormat::efXML, LatestBuildID(), "demo", "/p/demo.cvp5", Xml, Settings.Options);
    EXPECT_THAT(Page(), testing::ContainsRegex("<title>Running at [0-9][0-9]:[0-9][0-9]: demo</title>")) << hasFailed;
  }
}

TEST_F(LogPage, ParametersReachAnOwnStylesheetAsTheyAre) {
  Settings.OtherXMLParameters = {"IncludeSearch=0", "Note=first", "nothing", "Note=it's \"%WHO%\" = x", "=nameless"};
  Settings.Expand = [](const std::string& text) { return Text::Replace(text, "%WHO%", "Ann"); };
  UseTemplateFor("Note");
  EXPECT_EQ(Page(), "it's \"Ann\" = x");
  UseTemplateFor("IncludeSearch");
  EXPECT_EQ(Page(), "1");
  UseTemplateFor("Theme");
  EXPECT_EQ(Page(), "none");
}

TEST_F(LogPage, TheSettingsNameTheStylesheetOfTheCustomStyle) {
  TTestSettings folders;
  RegisterLogOptions();
  UseTemplateFor("Theme");
  LogOptions()->DefaultHTMLExportTemplate = std::exchange(Settings.TemplateFile, "");
  EXPECT_EQ(Page(), "none");
  LogOptions()->DefaultHTMLExportTemplate = "";
  EXPECT_NE(Page().find("<title>"), std::string::npos);
}

TEST_F(LogPage, FailuresNameTheFile) {
  auto failure = [&](const std::string& xml) -> std::string {
    try {
      TransformLog(xml, Settings);
    } catch (const ExportIOException& e) {
      return e.Message();
    }
    return "none";
  };
  EXPECT_EQ(failure(Dir / "no.xml"), "XML file not found: " + Dir / "no.xml");
  WriteAll(Dir / "bad.xml", "<a>");
  EXPECT_EQ(failure(Dir / "bad.xml").find("Failed to load XML file  : "), 0u);
  Settings.FileName = Dir / "missing/page.html";
  EXPECT_EQ(failure(Xml).find("Error createing output file : "), 0u);
  Settings.TemplateFile = Dir / "no.xsl";
  EXPECT_EQ(failure(Xml), "Stylesheet not found: " + Dir / "no.xsl");
}

}  // namespace
}  // namespace Brantex
