#include "Core/Classes/BufferedTextFileBuilder.h"
#include "Core/Classes/InterfacedStringList.h"
#include "Core/Classes/StringTokeniser.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

TEST(StringTokeniser, TakesATextApart) {
  TStringTokeniser text("name = value, b;c");
  EXPECT_EQ(text.SkipToToken('='), "name ");
  EXPECT_EQ(text.SkipToToken('='), "");
  text.NextToken();
  EXPECT_EQ(text.SkipToToken(",;"), "value");
  EXPECT_EQ(text.PeekNextToken(), ' ');
  EXPECT_EQ(text.SkipToString(";", false), ", b");
  EXPECT_EQ(text.SkipToToken(';'), "c");
  EXPECT_TRUE(text.EOL());
  EXPECT_EQ(text.SkipToToken(';'), "");
  EXPECT_EQ(text.NextToken(), '\0');

  text.SetText("  ,a");
  EXPECT_EQ(text.SkipToToken(","), ",a") << "after blanks the next character belongs to the text";
  text.SetText("a  b c");
  EXPECT_EQ(text.NextToken(), ' ');
  EXPECT_EQ(text.SkipToEOL(), "b c");
  text.SetText("(x");
  EXPECT_NO_THROW(text.CheckToken('x'));
  EXPECT_THROW(text.CheckToken('x'), Exception);
  text.SetText("ab");
  EXPECT_EQ(text.SkipToString("x", true), "");
  EXPECT_TRUE(text.EOL());
}

TEST(InterfacedStringList, KeepsTextsWithTheirObjects) {
  TInterfacedStringList<int> list;
  auto one = std::make_shared<int>(1), two = std::make_shared<int>(2);
  list.AddObject("A", one);
  list.AddObject("a", one);
  list.InsertObject(0, "b", two);
  EXPECT_EQ(list.IndexOf("a"), 1);
  list.Remove(one);
  EXPECT_EQ(list.IndexOfObject(one), 1);
  EXPECT_EQ(list.GetString(1), "a");
  list.Exchange(0, 1);
  EXPECT_EQ(list.GetObject(1), two);
  list.Delete(9);
  EXPECT_EQ(list.Count(), 2);
  EXPECT_THROW(list.GetObject(2), Exception);
  EXPECT_THROW(list.InsertObject(3, "", nullptr), Exception);
}

TEST(BufferedTextFileBuilder, WritesPiecesAndKnowsItsPlace) {
  TTempDir dir;
  TBufferedTextFileBuilder file(dir / "f", TEncoding::UTF8, 16);
  EXPECT_TRUE(file.IsEmpty());
  file.Append("[1,");
  file.SetPosition(file.GetPosition() - 1);
  file.AppendLine("]");
  EXPECT_FALSE(file.IsEmpty());
  EXPECT_EQ(file.GetSize(), 8);
  file.Close();
  file.Close();
  EXPECT_EQ(file.GetSize(), 8);
  EXPECT_EQ(ReadAll(dir / "f"), "\xEF\xBB\xBF[1]\r\n");
  EXPECT_THROW(file.GetPosition(), Exception);
  EXPECT_THROW(TBufferedTextFileBuilder(dir / "none/f"), EFCreateError);
  { TBufferedTextFileBuilder gone(dir / "g", TEncoding::UTF16, 16, true); }
  EXPECT_FALSE(std::filesystem::exists(dir / "g"));
  TBufferedTextFileBuilder full("/dev/full");
  full.Append("x");
  EXPECT_THROW(full.Close(), EFCreateError);
}

}  // namespace
}  // namespace Brantex
