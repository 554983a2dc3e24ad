#include <regex>

#include "Core/Init.h"
#include "Core/Packages/ActionService.h"
#include "Core/Serialization/Common.h"

namespace Brantex {
namespace {

// Types that no list offers, on purpose.
// clang-format off
const std::set<std::string> kUnregistered = {
    // actions for SDK tools
    "tmwdotnetcomreferencefixaction", "tmwmageaction", "tsngeneratekeypair", "tsnverifyassembly",
    "tsninstallkeypair", "tsnextractpublickey", "tsnresignassembly", "tsngenericsn", "talgenerical",
    "ttlbexportaction", "ttlbimportaction", "tmwmsilassembleraction", "tmwngen20installaction",
    "tmwngen20uninstallaction", "tmwngen20updateaction", "tmwresgenaction",
    // compilers, build and test tools, documentation, obfuscators
    "action.assemblyinfo.update", "action.msbuild.execute", "action.nant.execute", "action.ndoc.execute",
    "action.nunit.execute", "action.propertyset.loadfrom.assemblyinfo", "tmwborlandcsbuilderprojcompileraction",
    "tmwcsharpcompileraction", "tmwcsprojcompileraction", "tmwdemeanoraction", "tmwdotfuscatoraction", "tmwfxcopaction",
    "tmwjsharpcompileraction", "tmwjsprojcompileraction", "tmwsandcastlebuildassembleraction",
    "tmwsandcastlemrefbuilderaction", "tmwsandcastlexsltransformaction", "tmwvbdotnetcompileraction",
    "tmwvbprojcompileraction", "tmwxenocodeaction",
};
// clang-format on

// A class that stores its objects but is in no table of action types could be in no project. The sources tell which there are.
TEST(ActionTypes, EveryStoredClassIsRegistered) {
  StartCore();
  const std::regex storedAs(R"re(\.StoredAs\("([^"]+)"\))re");
  std::string missing;
  int count = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(SourceDir() / "Src")) {
    const std::string name = entry.path().filename().string();
    if (entry.path().extension() != ".cpp" || name.ends_with("_test.cpp") || name.starts_with("Test")) continue;
    const std::string source = ReadAll(entry.path());
    for (std::sregex_iterator it(source.begin(), source.end(), storedAs), end; it != end; ++it, ++count) {
      const std::string type = (*it)[1];
      std::string id;
      if (!TSerializationRegistry::FindClass(type, id) && !kUnregistered.contains(type)) missing += name + ": " + type + "\n";
    }
  }
  EXPECT_GT(count, 150);
  EXPECT_EQ(missing, "") << "Each needs a Row in the table of its package, see Core/Actions/ActionTypes.h";
}

TEST(ActionTypes, WhatASettingNeedsIsASettingToo) {
  StartCore();
  for (const std::string& name : TSerializationRegistry::GetStoredNames()) {
    std::string id;
    const TClass* type = TSerializationRegistry::FindClass(name, id);
    for (const TProperty* property : type ? type->Properties() : std::vector<const TProperty*>()) {
      for (const std::string& need : Text::Split(property->Needs, ' ')) {
        if (need.empty()) continue;
        const size_t end = need.find_first_of("!=");
        const TProperty* other = type->FindProperty(need.substr(0, end));
        ASSERT_NE(other, nullptr) << name << ": " << need;
        if (other->Type.Kind == TValueKind::Boolean) continue;
        ASSERT_NE(end, need.npos) << name << ": " << need;
        EXPECT_THAT(other->Type.Enum->Members, testing::Contains(need.substr(need.find('=') + 1))) << name;
      }
    }
  }
}

}  // namespace
}  // namespace Brantex
