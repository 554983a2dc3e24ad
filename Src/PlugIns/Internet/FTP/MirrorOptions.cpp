#include "PlugIns/Internet/FTP/MirrorOptions.h"

namespace Brantex {

// clang-format off
const TClass& TFTPRetryOptions::Class() {
  using T = TFTPRetryOptions;
  static const TClass& info = Describe<T, TSerializableObject>("TFTPRetryOptions")
      .StoredAs("ftp.retry.options")
      .Published<&T::TransferMaxRetries>("TransferMaxRetries")
      .Published<&T::ResumeOnFailedTransfer>("ResumeOnFailedTransfer")
      .Published<&T::RetryTransferOnAllErrors>("RetryTransferOnAllErrors")
      .Published<&T::EnableRetryDelay>("EnableRetryDelay")
      .Published<&T::RetryDelay>("RetryDelay");
  return info;
}

const TClass& TFTPLoggingOptions::Class() {
  using T = TFTPLoggingOptions;
  static const TClass& info = Describe<T, TSerializableObject>("TFTPLoggingOptions")
      .StoredAs("ftp.logging.options")
      .Published<&T::ProgressLoggingEnabled>("ProgressLoggingEnabled")
      .Published<&T::ProgressLoggingMode>("ProgressLoggingMode")
      .Published<&T::ProgressPercInterval>("ProgressPercInterval")
      .Published<&T::ProgressMillisecondInterval>("ProgressMillisecondInterval")
      .Published<&T::LogConnectionStatus>("LogConnectionStatus");
  return info;
}

}  // namespace Brantex
