#pragma once
#include <functional>

#include "Core/Actions/TestActions.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex::Test {

inline std::function<void(std::string_view newName)> BeforeRename;  // in these tests each renaming calls it

struct TFilePackageTest : TActionTest {
  TFilePackageTest() { RegisterFilePackage(false); }
};

}  // namespace Brantex::Test
