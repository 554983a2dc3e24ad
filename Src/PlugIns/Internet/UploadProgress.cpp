#include "PlugIns/Internet/UploadProgress.h"

#include "Platform/Format.h"

namespace Brantex {

void TUploadProgress::Report(int64_t sent, int64_t total) {
  const auto now = TClock::now();
  if (now < FNext) return;
  FNext = now + std::chrono::milliseconds(500);
  const double seconds = std::chrono::duration<double>(now - FStart).count(), kilobytes = double(sent) / 1024;
  const std::string text =
      Format("Upload speed : %.2f KB/s : %d KBytes Transferred", {seconds > 0 ? kilobytes / seconds : 0.0, sent / 1024});
  FAction.SendProgress(text, total > 0 ? int(std::llround(double(sent) / double(total) * 100)) : 0);
}

}  // namespace Brantex
