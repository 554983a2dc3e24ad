#include "PlugIns/Internet/FTP/MirrorOptions.h"

namespace Brantex {

// clang-format off
const TClass& TFTPRetryOptions::Class() {
  using T = TFTPRetryOptions;
  static const TClass& info = Describe<T, TSerializableObject>("TFTPRetryOptions")
      .StoredAs("ftp.retry.options")
      .Summary("How a mirror tries again to send or fetch a file.")
      .Published<&T::TransferMaxRetries>("TransferMaxRetries").Needs("retrytransferonallerrors").Help("How many tries each file has")
      .Published<&T::ResumeOnFailedTransfer>("ResumeOnFailedTransfer").Needs("retrytransferonallerrors")
          .Help("Whether another try to send a file goes on where the last one broke off; one to fetch it begins anew")
      .Published<&T::RetryTransferOnAllErrors>("RetryTransferOnAllErrors").Help("Whether a file that can't be sent or fetched is tried again")
      .Published<&T::EnableRetryDelay>("EnableRetryDelay").Needs("retrytransferonallerrors").Help("Whether to pause before each further try")
      .Published<&T::RetryDelay>("RetryDelay").Needs("enableretrydelay").Help("How long, in ms");
  return info;
}

const TClass& TFTPLoggingOptions::Class() {
  using T = TFTPLoggingOptions;
  static const TClass& info = Describe<T, TSerializableObject>("TFTPLoggingOptions")
      .StoredAs("ftp.logging.options")
      .Summary("How a mirror reports its progress.")
      .Published<&T::ProgressLoggingEnabled>("ProgressLoggingEnabled").Help("Whether the log shows how far it is")
      .Published<&T::ProgressLoggingMode>("ProgressLoggingMode").Help("When it says so")
      .Published<&T::ProgressPercInterval>("ProgressPercInterval").Help("After how many percent of all files or of one")
      .Published<&T::ProgressMillisecondInterval>("ProgressMillisecondInterval").Help("After how many ms, with OnTimeElapsed")
      .Published<&T::LogConnectionStatus>("LogConnectionStatus").Help("Whether the log shows what becomes of the connection");
  return info;
}

}  // namespace Brantex
