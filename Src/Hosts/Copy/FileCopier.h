#pragma once
#include "PlugIns/FileAndMiscPackage/FileOps.h"

namespace Brantex {

// Copies or moves one file over whatever file is in its way, with what the switches say that goes along.
struct TFileCopier {
  FileOps::TTransfer Transfer;
  bool KeepReadOnly = true, KeepTime = true, KeepOwner = false;
  bool Move = false;
  void Copy(const std::string& source, const std::string& target) const;  // raises EOSError
};

}  // namespace Brantex
