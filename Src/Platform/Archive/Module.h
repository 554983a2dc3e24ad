#pragma once
#include "Platform/Zip.h"

namespace Brantex {

// What calls libzip.
struct TArchiveModule {
  static constexpr const char* kName = "Archive";
  decltype(&ZipFile) Pack;
  decltype(&UnzipFile) Unpack;
};

}  // namespace Brantex
