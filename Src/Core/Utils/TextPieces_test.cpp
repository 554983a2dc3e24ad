#include "Core/Utils/TextPieces.h"

#include <sys/inotify.h>
#include <sys/stat.h>

#include "Core/Actions/TestActions.h"

namespace Brantex {
namespace {

struct TTextPiecesTest : TActionTest {
  const std::string Old = std::string(700, 'a') + "\n";
  static std::string Rest(TTextPieces& pieces) {
    std::string text;
    while (!pieces.Next(text, false)) continue;
    return text;
  }
};

TEST_F(TTextPiecesTest, WhatIsAddedMeanwhileDoesNotChangeTheText) {
  WriteAll("log", Old);
  TTextPieces pieces("log", 10);
  WriteAll("log", Old + "more\n");
  EXPECT_EQ(Rest(pieces), Old);
  EXPECT_FALSE(pieces.HasChanged());
  WriteAll("new", "new\n");
  pieces.StopReading();
  TTextFile::AppendRest("new", pieces.Handle(), pieces.Size());
  EXPECT_EQ(ReadAll("new"), "new\nmore\n");
}

TEST_F(TTextPiecesTest, ARotatedLogIsReadAnew) {
  for (const bool isRenamed : {false, true}) {
    WriteAll("log", Old);
    TTextPieces pieces("log", 10);
    if (isRenamed) std::filesystem::rename("log", "log.1");
    EXPECT_FALSE(pieces.IsReplaced());
    WriteAll("log", "new\n");
    EXPECT_EQ(pieces.IsReplaced(), isRenamed);
    EXPECT_EQ(pieces.HasChanged(), !isRenamed);
    if (isRenamed) EXPECT_EQ(Rest(pieces), Old);
    else EXPECT_THROW(Rest(pieces), EFOpenError);
    pieces.BecomeOne();
    EXPECT_EQ(Rest(pieces), "new\n");
  }
}

// Who waits at its other end sends to the first one that opens it.
TEST_F(TTextPiecesTest, APipeIsOpenedOnce) {
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  const TFileHandle watch(inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
  ASSERT_GE(inotify_add_watch(watch.Get(), "pipe", IN_OPEN | IN_CLOSE), 0);
  TTextPieces pieces("pipe", 10);
  inotify_event events[10];
  EXPECT_EQ(read(watch.Get(), events, sizeof events), ssize_t(2 * sizeof(inotify_event)));
}

}  // namespace
}  // namespace Brantex
