#include "PlugIns/Internet/FTP/UploadTrace.h"

namespace Brantex {

std::optional<int64_t> TUploadTrace::Look(TFtpClient& client) {
  const auto now = client.SizeOf(FPath);
  if (FBefore == kMissing || (now && FBefore != kUnknown && *now != FBefore)) FIsOurs = true;
  return now;
}

bool TUploadTrace::DeleteHalf(TFtpClient& client) {
  bool isLeft = true;
  try {
    client.Conclude([&](TFtpClient&) {
      const bool isThere = Look(client) || !client.Has("SIZE");
      isLeft = isThere && (FIsOurs || FBefore == kUnknown);
      if (isLeft && FIsOurs) client.DeleteFile(FPath), isLeft = false;
    });
  } catch (const Exception&) {  // refused, or the server is gone
  }
  return !isLeft;
}

}  // namespace Brantex
