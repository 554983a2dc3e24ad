#pragma once
#include <string>

#include "Platform/FileHandle.h"

namespace Brantex {

// Opens a file as open(2) does, errno included. Where it is a pipe whose other end nobody has opened yet, the wait ends on the thread's TStopScope:
// it raises EStopped then.
TFileHandle OpenFileOrPipe(const std::string& path, int flags, int mode = 0666);

}  // namespace Brantex
