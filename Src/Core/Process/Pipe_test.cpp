#include "Core/Process/Pipe.h"

#include <unistd.h>

#include "Core/Process/EnvBlock.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

using TTexts = std::vector<std::string>;

// The lines that a reader makes of pieces that arrive one by one.
TTexts Lines(const TTexts& pieces, TEncoding encoding = TEncoding::UTF8) {
  TTexts lines;
  TMwPipe pipe;
  int output = pipe.Write.Get();
  {
    std::vector<TMwPipeReader::TOutput> outputs(1);
    outputs[0] = {TFileHandle(dup(pipe.Read.Get())), [&](const std::string& line) { lines.push_back(line); }};
    TMwPipeReader reader(std::move(outputs), encoding);
    for (const std::string& piece : pieces) {
      EXPECT_EQ(write(output, piece.data(), piece.size()), ssize_t(piece.size()));
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    pipe.Write.Close();
  }
  return lines;
}

TEST(PipeReader, CutsOutputIntoLines) {
  struct {
    TTexts pieces;
    TTexts lines;
  } cases[] = {{{"a\r\nb\nc"}, {"a", "b", "c"}},
               {{"x\r", "\ny"}, {"x", "y"}},
               {{"x\r", "y\r"}, {"y"}},
               {{"10%\r", "\x1b[K20%\r\r\n\nend"}, {"20%", "", "end"}},
               {{std::string("a\0b\tc\bd\n", 8)}, {"a b\tcd"}},
               {{"\x1b[1;32m1.2\x1b[0m.3\x1b(B \x1b]8;;http://a/\x1b\\b\x1b]8;;\a\x1b=c\n"}, {"1.2.3 bc"}},
               {{"caf\xc3", "\xa9 \xf0\x9f", "\x98\x80\n"}, {"caf\u00e9 \U0001F600"}},
               {{"bad \xff\xc3"}, {"bad \uFFFD\uFFFD"}},
               {{}, {}}};
  for (auto& c : cases) EXPECT_EQ(Lines(c.pieces), c.lines);
}

TEST(PipeReader, LosesNothingThatComesJustBeforeTheEnd) {
  TTexts lines;
  TMwPipe pipe;
  std::atomic<bool> isBusy = false;
  {
    std::vector<TMwPipeReader::TOutput> outputs(1);
    outputs[0] = {TFileHandle(dup(pipe.Read.Get())), [&](const std::string& line) {
                    lines.push_back(line);
                    if (!isBusy.exchange(true)) std::this_thread::sleep_for(std::chrono::milliseconds(50));
                  }};
    TMwPipeReader reader(std::move(outputs), TEncoding::UTF8);
    EXPECT_EQ(write(pipe.Write.Get(), "first\n", 6), 6);
    while (!isBusy) std::this_thread::yield();
    EXPECT_EQ(write(pipe.Write.Get(), "last", 4), 4);
  }
  EXPECT_EQ(lines, (TTexts{"first", "last"}));
}

TEST(PipeReader, DecodesOtherEncodingsAcrossPieces) {
  EXPECT_EQ(Lines({"caf\x82\n"}, TEncoding{850}), TTexts{"caf\u00e9"});
  EXPECT_EQ(Lines({std::string("a\0\n", 3), std::string("\0b\0", 3)}, TEncoding::UTF16), (TTexts{"a", "b"}));
  EXPECT_EQ(Lines({std::string("a\0\0\xd8"
                               "b\0",
                               6)},
                  TEncoding::UTF16),
            TTexts{"a\uFFFDb"});
}

TEST(EnvBlock, LaysValuesOverTheEnginesEnvironment) {
  Environment::Set("corvane_test", "1");
  Environment::Set("CORVANE_TEST", "2");
  TEnvBlock block(std::vector<std::string>{"CORVANE_TEST=3"});
  std::string text = block.GetEnvironmentBlockText();
  EXPECT_THAT(text, testing::HasSubstr("corvane_test=1\r\n"));
  EXPECT_THAT(text, testing::HasSubstr("CORVANE_TEST=3\r\n"));
  block.Clear();
  block.ApplyValues({"Path=/bin", "A=B=C", "no value", "proxy=1", "PROXY=2"});
  block.AddOrSet("PATH", "");
  EXPECT_EQ(block.GetEnvironmentBlockText(), "Path=\r\nA=B=C\r\nproxy=1\r\nPROXY=2\r\nPATH=\r\n");
  block.RemoveVariable("a");
  EXPECT_EQ(block.GetEnvironmentBlock().size(), 4u);
}

}  // namespace
}  // namespace Brantex
