#include "Core/Utils/XmlTexts.h"

namespace Brantex {
namespace {

TEST(XML, EscapesAndTakesBack) {
  EXPECT_EQ(EscapeForXML("a&amp;<b>'\"\f\x01", true), "a&amp;amp;&lt;b&gt;&#39;&quot;  ");
  EXPECT_EQ(EscapeForXML("'\"", false), "'\"");
  EXPECT_EQ(EscapeForXML("<&]]>", false, true), "<&]>");
  EXPECT_EQ(EscapeForXML("a[b[0]]]>1]]", false, true), "a[b[0]>1]]") << "what stays must not end the section either";
  for (std::string text : {"a&amp;b &amp;amp; &amp;lt; <&>", "[[-xy-amp--]] &#39;'", "\u00e4\U0001F600\uFFFD"})
    EXPECT_EQ(UnEscapeForXML(EscapeForXML(text, true)), text);
  EXPECT_EQ(UnEscapeForXML("a\nb\r\nc\n"), "a\r\nb\r\nc\r\n");
  EXPECT_EQ(EscapeWithLineEnds("a\nb\r\n&#13;"), "a\nb&#13;\n&amp;#13;");
  EXPECT_EQ(UnEscapeForXML(EscapeWithLineEnds("a\nb\r\n&#13;"), true), "a\nb\r\n&#13;");
}

TEST(XML, NamesTheNamespacesOfADocument) {
  TXmlDocument document = TXmlDocument::FromText("<a xmlns='U?a&amp;b' xmlns:q='V' x='1'><b/></a>");
  std::string spaces = GetNamespacesFromDocumentRootNode(document, "p");
  EXPECT_EQ(spaces, "xmlns:p=\"U?a&amp;b\" xmlns:q=\"V\" ");
  document.SetSelectionNamespaces(spaces);
  EXPECT_TRUE(document.SelectFirst("/p:a/p:b"));
  EXPECT_EQ(GetNamespacesFromDocumentRootNode(TXmlDocument(), "p"), "");
}

TEST(XML, TransformsIntoAFile) {
  TTempDir dir;
  std::string head = "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>", error;
  WriteAll(dir / "good.xsl",
           head + "<xsl:output method='html'/><xsl:template match='/'><p><xsl:value-of select='.'/></p></xsl:template></xsl:stylesheet>");
  WriteAll(dir / "bad.xsl", head + "\n<oops");
  WriteAll(dir / "out.html", "old");
  TXmlDocument document = TXmlDocument::FromText("<a>x</a>");
  EXPECT_FALSE(TransformXMLtoHTML(dir / "out.html", dir / "bad.xsl", document, error));
  EXPECT_THAT(error, testing::MatchesRegex("Error parsing xslt file - reason: .*, source text: <oops\r\nXSLT file: .*bad.xsl"));
  EXPECT_FALSE(TransformXMLtoHTML(dir / "out.html", dir / "none.xsl", document, error));
  EXPECT_THAT(error, testing::StartsWith("Error parsing xslt file - reason: Cannot open file"));
  EXPECT_EQ(ReadAll(dir / "out.html"), "old");
  EXPECT_TRUE(TransformXMLtoHTML(dir / "out.html", dir / "good.xsl", document, error));
  EXPECT_EQ(error, "");
  EXPECT_EQ(ReadAll(dir / "out.html"), "<p>x</p>\n");
}

}  // namespace
}  // namespace Brantex
