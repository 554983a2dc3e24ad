#pragma once
#include "Core/Utils/ManyCopies.h"

namespace Brantex {

// Raised after a signal that asks the program to end, where nothing is left half done.
struct TStopped {};
void StopOnSignals();
void CheckStopped();
void Pause(int64_t milliseconds);  // such a signal ends it

// Copies or moves one file over whatever file is in its way, with what the switches say that goes along.
struct TFileCopier {
  FileOps::TTransfer Transfer;
  bool KeepReadOnly = true, KeepTime = true, KeepOwner = false;
  bool Move = false;
  bool Verify = false;  // each copy is read again
  // Says which new files of a folder are copied next.
  void Expect(const std::string& folder, const std::string& targetFolder, std::vector<std::string> names);
  void Copy(const std::string& source, const std::string& target);  // makes missing folders; raises EOSError and TStopped

 private:
  FileOps::TManyCopies FCopies;
};

}  // namespace Brantex
