#pragma once
#include "Core/Actions/TestActions.h"
#include "PlugIns/FileAndMiscPackage/Package.h"

namespace Brantex::Test {

struct TFilePackageTest : TActionTest {
  TFilePackageTest() { RegisterFilePackage(false); }
};

}  // namespace Brantex::Test
