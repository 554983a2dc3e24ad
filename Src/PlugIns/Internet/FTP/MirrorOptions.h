#pragma once
#include "Core/Serialization/Common.h"

// What a mirror keeps beside its own properties: two stored objects below the action.
namespace Brantex {

class TFTPRetryOptions : public TSerializableObject {
 public:
  CORVANE_CLASS(TFTPRetryOptions)
  int TransferMaxRetries = 0, RetryDelay = 0;  // milliseconds
  bool ResumeOnFailedTransfer = false, RetryTransferOnAllErrors = false, EnableRetryDelay = false;
  int Attempts() const { return RetryTransferOnAllErrors ? std::max(TransferMaxRetries, 1) : 1; }
};

enum class TFileTransferProgressMode { OnTotalPercentage, OnFilePercentage, OnTimeElapsed };
CORVANE_ENUM(TFileTransferProgressMode, "OnTotalPercentage: On Total Percentage", "OnFilePercentage: On File Percentage",
             "OnTimeElapsed: On Time Elapsed")

class TFTPLoggingOptions : public TSerializableObject {
 public:
  CORVANE_CLASS(TFTPLoggingOptions)
  bool ProgressLoggingEnabled = false, LogConnectionStatus = false;
  TFileTransferProgressMode ProgressLoggingMode = TFileTransferProgressMode::OnTotalPercentage;
  uint32_t ProgressPercInterval = 0, ProgressMillisecondInterval = 0;
};

}  // namespace Brantex
