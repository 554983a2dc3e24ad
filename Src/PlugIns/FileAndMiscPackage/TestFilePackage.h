#pragma once
#include "Core/Actions/TestProjectRun.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex::Test {

// Runs projects with the package's actions in a new folder that is the current one, so that paths are short.
struct TFilePackageTest : TProjectRunTest {
  TFilePackageTest() {
    RegisterFilePackage(false);
    std::filesystem::current_path(Folder.Path);
  }
  ~TFilePackageTest() override { std::filesystem::current_path("/"); }

  static void WriteAll(const std::string& file, std::string_view text) { Brantex::Test::WriteAll(std::filesystem::absolute(file), text); }

  // Everything below a folder: "a.txt=content sub/ sub/b.txt=...", by name; "!" marks what is read-only and "->" a link.
  static std::string Tree(const std::string& folder) {
    std::vector<std::string> entries;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      std::string name = entry.path().lexically_relative(folder).string();
      if (entry.is_symlink())
        name += "->" + std::filesystem::read_symlink(entry.path()).string();
      else if (entry.is_directory())
        name += "/";
      else
        name += "=" + ReadAll(entry.path());
      using std::filesystem::perms;
      if (!entry.is_symlink() && (entry.status().permissions() & perms::owner_write) == perms::none) name += "!";
      entries.push_back(name);
    }
    std::sort(entries.begin(), entries.end());
    return Text::Join(entries, " ");
  }
};

}  // namespace Brantex::Test
