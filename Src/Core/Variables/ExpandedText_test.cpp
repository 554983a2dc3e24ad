#include "Core/Variables/ExpandedText.h"

#include <gtest/gtest.h>

namespace Brantex {
namespace {

TEST(ExpandedText, WhatAScriptCutsOutOfAPathIsStillAFilesName) {
  TFileNames names;
  names.Add("/in/a b/x;rm y.tar.gz");
  names.Add("/in/ .txt");
  for (const auto& [text, expected] : {std::pair("cp /in/a b/x;rm y.tar.gz x;rm y.zip", "/in/a b/x;rm y.tar.gz|x;rm y"),
                                       {"tar /in/a b/x;rm y.tar -C /in/a b", "/in/a b/x;rm y.tar|/in/a b"},
                                       {"ls x; rm y", ""}}) {
    const TExpandedText found = names.FindIn(text);
    std::string joined;
    for (const TExpandedText::TPiece& piece : found.Pieces) {
      if (piece.Origin == TOrigin::FileName) joined += (joined.empty() ? "" : "|") + std::string(found.TextOf(piece));
    }
    EXPECT_EQ(joined, expected) << text;
  }
}

}  // namespace
}  // namespace Brantex
