#include "Core/Utils/Hash.h"

#include <sys/stat.h>

namespace Brantex {
namespace {

TEST(Hash, FilesOfAnySizeHaveTheStandardDigests) {
  TTempDir folder;
  WriteAll(folder / "abc", "abc");
  WriteAll(folder / "empty", "");
  WriteAll(folder / "million", std::string(1000000, 'a'));
  const std::tuple<const char*, TFileHashAlgorithm, const char*> cases[] = {
      {"empty", TFileHashAlgorithm::MD5, "d41d8cd98f00b204e9800998ecf8427e"},
      {"abc", TFileHashAlgorithm::SHA1, "a9993e364706816aba3e25717850c26c9cd0d89d"},
      {"million", TFileHashAlgorithm::SHA256, "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
      {"abc", TFileHashAlgorithm::SHA384,
       "cb00753f45a35e8bb5a03d699ac65007272c32ab0eded1631a8b605a43ff5bed8086072ba1e7cc2358baeca134c825a7"},
  };
  for (const auto& [file, algorithm, digest] : cases) EXPECT_EQ(THash::GetHashStringFromFile(folder / file, algorithm), digest);
  mkfifo((folder / "pipe").c_str(), 0600);
  for (const char* file : {"none", "pipe"}) EXPECT_THROW(THash::GetHashStringFromFile(folder / file, TFileHashAlgorithm::MD5), Exception);
}

TEST(Hash, TextsOfAnyLengthHaveTheDigestsOfFiles) {
  TTempDir folder;
  std::string text;
  for (; text.size() < 130; text += char(text.size() * 37)) {
    WriteAll(folder / "text", text);
    EXPECT_EQ(THash::GetHashString(text, TFileHashAlgorithm::SHA256),
              THash::GetHashStringFromFile(folder / "text", TFileHashAlgorithm::SHA256));
  }
}

}  // namespace
}  // namespace Brantex
