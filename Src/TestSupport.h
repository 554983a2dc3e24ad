#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

// What many tests need. Written without "Test::", which inside a TEST means GoogleTest's own class.
namespace Brantex::Test {

// The top folder of the sources that this test program was built from.
inline std::filesystem::path SourceDir() {
  std::filesystem::path dir = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  while (!std::filesystem::exists(dir / "CMakePresets.json") && dir.has_relative_path()) dir = dir.parent_path();
  return dir;
}

// A new empty folder that goes with the object.
class TTempDir {
 public:
  TTempDir() {
    std::string name = (std::filesystem::temp_directory_path() / "corvane-test-XXXXXX").string();
    Path = mkdtemp(name.data());
  }
  ~TTempDir() {
    std::error_code ignored;
    std::filesystem::remove_all(Path, ignored);
  }
  TTempDir(const TTempDir&) = delete;
  TTempDir& operator=(const TTempDir&) = delete;
  std::string operator/(std::string_view name) const { return (Path / name).string(); }
  std::filesystem::path Path;
};

inline std::string ReadAll(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}
inline void WriteAll(const std::filesystem::path& file, std::string_view text) {
  std::filesystem::create_directories(file.parent_path());
  std::ofstream(file, std::ios::binary) << text;
}

}  // namespace Brantex::Test

namespace Brantex {
using namespace Test;
}
