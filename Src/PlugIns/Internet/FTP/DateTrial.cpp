#include "PlugIns/Internet/FTP/DateTrial.h"

#include <unistd.h>

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/FileOps.h"

namespace Brantex {

TDateTrial::TDateTrial(TFTPConnectObject& connection, const std::string& folder, TOnLeft onLeft)
    : FConnection(connection), FOnLeft(std::move(onLeft)) {
  const std::string file = TFileInfo::GetTemporaryFileName("mw");
  TFinally deleteFile([&] { unlink(file.c_str()); });
  FName = FileOps::NameOf(file);
  FPath = JoinRemotePath(folder, FName);
  connection.UploadFile(file, FPath);
}

TDateTrial::~TDateTrial() {
  try {
    FConnection.Client().DeleteFile(FPath);
  } catch (const Exception& e) {
    FOnLeft(FName, e);
  }
}

TFtpEntry TDateTrial::Shown() {
  TFtpClient& client = FConnection.Client();
  if (auto entry = client.Has("MLST") ? client.FactsOf(FPath) : std::nullopt; entry && entry->Modified) return *entry;
  if (client.Has("MDTM")) return {.Name = FName, .Modified = client.ModifiedTime(FPath)};
  client.ChangeFolder(FPath.substr(0, std::max<size_t>(FPath.rfind('/'), 1)));
  for (const TFtpEntry& entry : client.List()) {
    if (entry.Name == FName) return entry;
  }
  return {};
}

int64_t TDateTrial::ShownWith(int64_t time) {
  FConnection.Client().SetModifiedTime(FPath, time);
  return Shown().Modified.value_or(-1);
}

bool TDateTrial::IsShownSo(int64_t time, int64_t shown, int64_t skew) {
  const int64_t shift = shown - time;
  const auto shiftOf = [&](int64_t date) {
    const int64_t found = ShownWith(date + skew) - date;
    FKnown.emplace(date % 60, found);
    return found;
  };
  if (FKnown.contains({time % 60, shift})) return true;
  const int64_t now = shiftOf(time);
  // Where summer time moves the dates, it depends on the day on which the file was sent.
  constexpr int64_t kHour = 3600, kHalfYear = 182 * 24 * kHour;
  return now == shift || (std::abs(now - shift) == kHour && HasRested(time) && shiftOf(time - kHalfYear) != now);
}

}  // namespace Brantex
