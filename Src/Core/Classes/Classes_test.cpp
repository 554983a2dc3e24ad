#include "Core/Classes/BufferedFileStream.h"

#include <random>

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

// The same steps on a file and on a text in memory.
TEST(BufferedFileStream, KeepsWhatIsWrittenHereAndThere) {
  TTempDir dir;
  std::string expected, read(5000, 0);
  {
    TpsBufferedFileStream file(dir / "f", TpsBufferedFileStream::Create, 1000);
    std::minstd_rand random(1);
    for (int i = 0; i < 2000; ++i) {
      const size_t at = random() % (expected.size() + 1), count = random() % 3000;
      file.Seek(int64_t(at) - int64_t(expected.size()), TpsBufferedFileStream::End);
      if (i % 100 == 99) {
        expected.resize(at + count / 2);
        file.SetSize(int64_t(expected.size()));
      } else if (i % 3 == 0) {
        const std::string text(count, char('a' + i % 26));
        expected.replace(at, std::min(count, expected.size() - at), text);
        file.Write(text.data(), count);
      } else {
        const size_t got = file.Read(read.data(), count);
        ASSERT_EQ(read.substr(0, got), expected.substr(at, count)) << i;
      }
      ASSERT_EQ(file.GetSize(), int64_t(expected.size()));
    }
    EXPECT_THROW(file.Seek(1, TpsBufferedFileStream::End), EOSError);
    EXPECT_THROW(file.Seek(-1, TpsBufferedFileStream::Beginning), EOSError);
  }
  EXPECT_EQ(ReadAll(dir / "f"), expected);
  TpsBufferedFileStream closed(dir / "f", TpsBufferedFileStream::OpenRead, 1);
  closed.Write("x", 1);
  EXPECT_THROW(closed.Commit(), EOSError);
  EXPECT_THROW(TpsBufferedFileStream(dir / "none", TpsBufferedFileStream::OpenReadWrite, 1), EOSError);
}

}  // namespace
}  // namespace Brantex
