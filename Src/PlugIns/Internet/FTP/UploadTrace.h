#pragma once
#include "PlugIns/Internet/FTP/FtpClient.h"

namespace Brantex {

// What an upload that didn't end well has left on the server: half a file, or the good old one that it hasn't touched.
class TUploadTrace {
 public:
  static constexpr int64_t kUnknown = -1, kMissing = -2;
  TUploadTrace(std::string path, int64_t sizeBefore) : FPath(std::move(path)), FBefore(sizeBefore) {}

  std::optional<int64_t> Look(TFtpClient& client);  // the present size
  bool IsOurs() const { return FIsOurs; }           // as far as the last look has shown
  // Half a file would count as one that is there. False when it may still be there; after a stop the server has a moment.
  bool DeleteHalf(TFtpClient& client);

 private:
  const std::string FPath;
  const int64_t FBefore;
  bool FIsOurs = false;
};

}  // namespace Brantex
