#pragma once
#include <functional>
#include <set>

#include "PlugIns/Internet/FTP/ConnectionObject.h"

namespace Brantex {

// Hours between two dates may come from time zones and summer time, if the file has rested since. Else it may well have been made anew just then.
inline bool HasRested(int64_t modified) { return modified < time(nullptr) - 48 * 3600; }

// What a server makes of the dates of files, tried on a small one of its own: some round them, shift them by hours, or keep none.
class TDateTrial {
 public:
  using TOnLeft = std::function<void(const std::string& name, const Exception& failure)>;
  TDateTrial(TFTPConnectObject& connection, const std::string& folder, TOnLeft onLeft);  // sends the file; raises when it is refused
  ~TDateTrial();                                                                         // deletes it, or tells that it stays

  TFtpEntry Shown();                // as the lists of a mirror have it
  int64_t ShownWith(int64_t time);  // once it has got this date
  // Whether a file that is sent with the one date is shown with the other.
  bool IsShownSo(int64_t time, int64_t shown, int64_t skew);

 private:
  TFTPConnectObject& FConnection;
  const TOnLeft FOnLeft;
  std::string FName, FPath;
  std::set<std::pair<int64_t, int64_t>> FKnown;  // the second of a date, and how far such a one was moved
};

}  // namespace Brantex
