#include "Platform/Xml.h"

#include "Platform/Files.h"

namespace Brantex {
namespace {

using testing::HasSubstr;

TEST(Xml, ReadsWhatItWrote) {
  TXmlDocument document;
  TXmlNode root = document.SetRoot("list");
  document.AddInstruction("style", "a?>b");
  TXmlNode item = root.AddElement("item", "a < b & \"c\"\r\n\x01");
  item.SetAttribute("name", "\u00e4<\"'\n");
  root.AddElement("script").AddCData("if (a ]]> b)");
  root.AddElement("both", "1").AddText("2");
  root.AddComment("a--b-");
  for (bool indent : {false, true}) {
    for (const char* encoding : {"", "UTF-16", "windows-1252"}) {
      TXmlNode read = TXmlDocument::FromBytes(document.ToBytes(indent, encoding)).Root();
      EXPECT_EQ(read.Child("item").Value(), "a < b & \"c\"\r\n ") << encoding;
      EXPECT_EQ(read.Child("item").Attribute("name"), "\u00e4<\"'\n");
      EXPECT_EQ(read.ChildValue("script"), "if (a ]]> b)");
      EXPECT_EQ(read.Child("script").FirstChild().Kind(), TXmlKind::CData);
      EXPECT_EQ(read.ChildValue("both"), "12");
    }
  }
  EXPECT_EQ(document.ToBytes(false, "UTF-16").substr(0, 2), "\xFF\xFE");
  EXPECT_EQ(TXmlDocument::FromText("<?xml version='1.0' encoding='UTF-16'?><a>\u00e4</a>").Root().Value(), "\u00e4");
  EXPECT_THROW(root.AddElement("no name"), EXmlError);
  EXPECT_THROW(document.ToBytes(false, "no-such-code"), EXmlError);
}

TEST(Xml, WritesWhatAnEncodingLacksSoThatItReadsBack) {
  TXmlDocument document;
  TXmlNode root = document.SetRoot("a");
  root.AddElement("b").AddCData("x < 5 \u20AC");
  root.AddElement("c").AddCData("<\u00e4>");
  std::string bytes = document.ToBytes(true, "ISO-8859-1");
  TXmlNode read = TXmlDocument::FromBytes(bytes).Root();
  EXPECT_EQ(read.ChildValue("b"), "x < 5 \u20AC");
  EXPECT_THAT(bytes, HasSubstr("<![CDATA[<\xE4>]]>"));
  EXPECT_EQ(root.Child("b").FirstChild().Kind(), TXmlKind::CData) << "the document itself stays";
}

TEST(Xml, ANamespaceMayHoldAnAmpersand) {
  TXmlDocument document;
  document.SetRoot("a").SetAttribute("xmlns:p", "u?a=1&b=2");
  TXmlDocument read = TXmlDocument::FromText(document.ToText());
  EXPECT_EQ(read.Root().Attribute("xmlns:p"), "u?a=1&b=2");
  EXPECT_EQ(read.ToText(), document.ToText());
}

TEST(Xml, LeavesOutLayoutButNoText) {
  const char* text = "<a>\n  <b> </b>\n  <c>x <i>y</i></c>\n <![CDATA[ ]]> <d xml:space=\"preserve\"> <e/> </d></a>";
  EXPECT_EQ(TXmlDocument::FromText(text).Root().Xml(), "<a><b> </b><c>x <i>y</i></c><![CDATA[ ]]><d xml:space=\"preserve\"> <e/> </d></a>");
  EXPECT_EQ(TXmlDocument::FromText(text, TXmlDocument::KeepBlanks).Root().Xml(), text);
  EXPECT_EQ(TXmlDocument::FromText("<a><b/><c>x<i/></c></a>").ToText(true), "<?xml version=\"1.0\"?>\n<a>\n  <b/>\n  <c>x<i/></c>\n</a>\n");
}

TEST(Xml, ReportsTheFirstErrorWithItsPlace) {
  try {
    TXmlDocument::FromText("<a>\n  <b>\n</a>");
    FAIL();
  } catch (const EXmlError& e) {
    EXPECT_EQ(e.Line, 3);
    EXPECT_GT(e.Column, 0);
    EXPECT_THAT(e.Reason, HasSubstr("mismatch"));
    EXPECT_THAT(e.Message(), HasSubstr("line 3"));
  }
  EXPECT_THROW(TXmlDocument::FromText(""), EXmlError);
  EXPECT_THROW(TXmlDocument::FromText("<a/><b/>"), EXmlError);
  EXPECT_THROW(TXmlDocument::FromFile("/no/such/file"), EFOpenError);
}

TEST(Xml, NeverFollowsWhatADocumentSays) {
  TTempDir dir;
  WriteAll(dir / "secret", "hidden");
  for (std::string type :
       {"<!DOCTYPE a [<!ENTITY e SYSTEM \"" + (dir / "secret") + "\">]>", std::string("<!DOCTYPE a SYSTEM \"http://localhost/a.dtd\">"),
        std::string("<!DOCTYPE a [<!ENTITY e \"eeee\">]>")}) {
    try {
      TXmlDocument::FromText(type + "<a>&e;</a>");
      ADD_FAILURE() << type;
    } catch (const EXmlError& e) {
      EXPECT_EQ(e.Reason, "DTD is prohibited.");
    }
  }
}

TEST(Xml, SelectsWithXPath) {
  TXmlDocument document = TXmlDocument::FromText("<r xmlns='urn:d' xmlns:p='urn:p'><i n='1'/><i n='2'/><p:x>v</p:x></r>");
  EXPECT_TRUE(document.Select("//i").empty()) << "elements of the default namespace need a prefix";
  document.SetSelectionNamespaces("xmlns:d=\"urn:d\" ");
  EXPECT_EQ(document.Select("//d:i").size(), 2u);
  EXPECT_EQ(document.SelectFirst("/d:r/p:x").Value(), "v");
  EXPECT_EQ(document.Root().SelectFirst("d:i[@n='2']/@n").Value(), "2");
  TXmlNode attribute = document.SelectFirst("//@n");
  attribute.SetValue("a&b");
  EXPECT_EQ(document.Root().Child("i").Attribute("n"), "a&b");
  EXPECT_FALSE(document.SelectFirst("//d:none"));
  struct {
    const char *xpath, *reason;
  } wrong[] = {{"//[", "Invalid expression"},
               {"//q:x", "Undefined namespace prefix"},
               {"//*[no()]", "function no not found"},
               {"count(//*)", "does not select nodes"}};
  for (auto [xpath, reason] : wrong) {
    testing::internal::CaptureStderr();
    try {
      document.Select(xpath);
      ADD_FAILURE() << xpath;
    } catch (const EXmlError& e) {
      EXPECT_THAT(e.Message(), HasSubstr(reason));
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  }
}

TEST(Xml, RemovedNodesStayUsable) {
  TXmlNode item, name;
  {
    TXmlDocument document = TXmlDocument::FromText("<r><i n='1'>text</i><j/></r>");
    item = document.Root().Child("i");
    name = item.SelectFirst("@n");
    item.RemoveAttribute("n");
    item.Remove();
    item.Remove();
    EXPECT_EQ(document.Root().Xml(), "<r><j/></r>");
    document.SetRoot("s");
  }
  EXPECT_EQ(item.Value(), "text");
  EXPECT_EQ(name.Value(), "1");
  item.SetValue("");
  EXPECT_EQ(item.Xml(), "<i/>");
  EXPECT_EQ(TXmlNode().Child("x").ChildValue("y"), "");
  EXPECT_THROW(TXmlNode().SetValue("x"), EXmlError);
}

const std::string kHead =
    "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform' xmlns:x='http://exslt.org/common' extension-element-prefixes='x'>";

class Xslt : public testing::Test {
 protected:
  std::string Run(const std::string& body, const std::vector<std::pair<std::string, std::string>>& parameters = {}) {
    WriteAll(Dir / "with space/main.xsl", kHead + body + "</xsl:stylesheet>");
    return TXslStylesheet(Dir / "with space/main.xsl").Transform(TXmlDocument::FromText("<a><b>x</b></a>"), parameters);
  }
  TTempDir Dir;
};

TEST_F(Xslt, PassesParametersAsTexts) {
  std::string body =
      "<xsl:output method='text'/><xsl:param name='p'/><xsl:template match='/'><xsl:value-of select='concat(//b, $p)'/></xsl:template>";
  for (const char* value : {"1 or 1", "it's \"quoted\"", "//b", ""}) EXPECT_EQ(Run(body, {{"p", value}}), std::string("x") + value);
}

TEST_F(Xslt, IncludesFilesBesideIt) {
  WriteAll(Dir / "with space/part.xsl", kHead + "<xsl:template match='b'>[b]</xsl:template></xsl:stylesheet>");
  EXPECT_THAT(Run("<xsl:include href='part.xsl'/>"), HasSubstr("[b]"));
}

TEST_F(Xslt, WritesNoFiles) {
  std::string target = Dir / "written";
  std::string body = "<xsl:template match='/'><x:document href='" + target + "'>x</x:document></xsl:template>";
  EXPECT_THROW(Run(body), EXslError);
  EXPECT_FALSE(std::filesystem::exists(target));
}

TEST_F(Xslt, ReportsErrors) {
  EXPECT_THROW(Run("<xsl:template match='/'>"), EXmlError);
  EXPECT_THROW(Run("<xsl:include href='none.xsl'/>"), EXslError);
  EXPECT_THROW(Run("<xsl:template match='/'><xsl:value-of select='//['/></xsl:template>"), EXslError);
  try {
    Run("<xsl:template match='/'><xsl:message terminate='yes'>too bad</xsl:message></xsl:template>");
    FAIL();
  } catch (const EXslError& e) {
    EXPECT_THAT(e.Reason, HasSubstr("too bad"));
  }
}

}  // namespace
}  // namespace Brantex
