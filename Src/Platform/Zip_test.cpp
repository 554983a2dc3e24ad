#include "Platform/Zip.h"

namespace Brantex {
namespace {

TEST(ZipArchive, GivesBackItsFile) {
  std::string bytes;
  for (int i = 0; i < 100000; ++i) bytes += char(i % 251);
  for (const char* password : {"", "secret"}) {
    std::string archive = ZipFile("a.txt", bytes, password);
    EXPECT_LT(archive.size(), bytes.size());
    EXPECT_EQ(UnzipFile(archive, "a.txt", "secret"), bytes);
    EXPECT_EQ(UnzipFile(archive, "other name", "secret"), bytes);
  }
}

TEST(ZipArchive, RefusesWhatItCannotRead) {
  std::string archive = ZipFile("a.txt", std::string(1000, 'x'), "secret");
  EXPECT_THROW(UnzipFile(archive, "a.txt", "wrong"), EZipError);
  EXPECT_THROW(UnzipFile("no archive", "a.txt"), EZipError);
  EXPECT_THROW(UnzipFile(archive.substr(0, archive.size() / 2), "a.txt", "secret"), EZipError);
  EXPECT_THROW(UnzipFile(archive, "a.txt", "secret", 999), EZipError);
  EXPECT_TRUE(UnzipFile(archive, "a.txt", "secret", 1000));
}

}  // namespace
}  // namespace Brantex
