#include "PlugIns/CDBurner2/Disc.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "PlugIns/CDBurner2/BurnerBaseAction.h"
#include "PlugIns/CDBurner2/MediaFileSystem.h"

namespace Brantex {
namespace {

using enum TIMAPI2BurnVerificationLevel;

constexpr std::string_view kFile = "stdio:";
constexpr const char* kNotVerified = "The disc did not pass burn verification and may contain corrupt data or be unusable.";

}  // namespace

// ---- What is in the recorder -----------------------------------------------------------------------------------------------------------

bool TDisc::Look() {
  TXorriso xorriso(FAction);
  xorriso.IsQuiet = true;  // an empty drive is no fault
  xorriso.Add("-outdev", {FAddress}).Add("-toc").Run();
  FProfile = xorriso.ResultAfter("Media current: ");
  FStatus = xorriso.ResultAfter("Media status : ");
  const std::string blocks = xorriso.ResultAfter("Media blocks : ");  // "3072 readable , ..."
  FBlocks = TryStrToInt(blocks.substr(0, blocks.find(' '))).value_or(0);
  return !xorriso.ResultAfter("Drive current: ").empty();
}

bool TDisc::IsFile() const { return FAddress.starts_with(kFile); }
bool TDisc::IsBlank() const { return FStatus.starts_with("is blank"); }
bool TDisc::IsWritable() const { return IsBlank() || FStatus.ends_with("is appendable"); }

bool TDisc::IsErasable() const {
  const std::string type = TypeName();
  return IsFile() || type.find("RW") != type.npos || type.find("RAM") != type.npos || type.find("Rewritable") != type.npos;
}

bool TDisc::HasReadableSessions() { return TXorriso(FAction).Add("-dev", {FAddress}).Run(); }

// ---- Writing ---------------------------------------------------------------------------------------------------------------------------

// What is on a disc that can be written again is lost only when somebody erases it.
void TDisc::RequireRoom(bool keepsSessions) const {
  if (IsBlank() || keepsSessions || !IsErasable()) return;
  throw EFailAction(
      "Overwriting non-blank media is not allowed without the ForceOverwrite property set to VARIANT_TRUE.\r\n"
      "Erase the disc first or import its last session.");
}

bool TDisc::Write(const TMediaFileSystem& files, const TBurnOptions& options) {
  RequireRoom(options.KeepsSessions);
  ShowPhase(WritingData, 0);
  TXorriso xorriso(FAction);
  ShowProgress(xorriso);
  xorriso.Add("-close", {options.Close ? "on" : "off"}).Add("-md5", {options.Verification == None ? "off" : "on"});
  xorriso.Add(IsBlank() ? "-outdev" : "-dev", {FAddress});
  if (!IsBlank() && !options.KeepsSessions) xorriso.Add("-rm_r", {"/", "--"});
  files.AddTo(xorriso, true, options.KeepsSessions);
  return xorriso.Add("-end").Run() && (options.Verification == None || Verify(options.Verification));
}

bool TDisc::WriteImage(const std::string& imageFile, const TBurnOptions& options) {
  RequireRoom(false);
  if (FileOps::SizeOf(imageFile) == 0) return FailWith(FAction, {"The image file is empty: " + imageFile});
  const std::string file = (imageFile.starts_with('-') ? "./" : "") + imageFile;  // else it would be an option
  ShowPhase(WritingData, 0);
  TXorriso xorriso(FAction);
  ShowProgress(xorriso);
  if (options.Close) xorriso.Add("-as", {"cdrecord", "-v", "dev=" + FAddress, file});
  else xorriso.Add("-as", {"cdrecord", "-v", "-multi", "dev=" + FAddress, file});
  if (!xorriso.Run()) return false;
  if (options.Verification == None) return true;
  ShowPhase(Verifying, 0);
  return IsSameAs(imageFile, options.Verification == Quick) || FailWith(FAction, {kNotVerified});
}

void TDisc::ShowProgress(TXorriso& xorriso) {
  xorriso.OnProgress = [this](const std::string& message) {
    const int percent = PercentIn(message);
    if (message.starts_with("Writing:")) ShowPhase(WritingData, percent);
    const size_t of = message.find(" of "), written = message.find(" MB written");  // "   12 of  700 MB written"
    if (of != message.npos && written != message.npos) {
      const double done = TryStrToFloat(message.substr(0, of)).value_or(0);
      const double all = TryStrToFloat(message.substr(of + 4, written - of - 4)).value_or(0);
      ShowPhase(WritingData, done > 0 && all > 0 ? int(std::nearbyint(done / all * 100)) : 0);
    }
    if (message.starts_with("Closing")) ShowPhase(Finalization, 100);
  };
}

void TDisc::ShowPhase(TWritePhase phase, int percent) {
  const std::string text = FormatDataWriteActionToString(phase);
  FAction.SendProgress(text, std::max(percent, 0));
  if (std::exchange(FLastPhase, phase) != phase) FAction.LogInfo("STATUS : " + text);
}

// ---- Verification ----------------------------------------------------------------------------------------------------------------------

// By the checksums that were written along. A quick one reads the first blocks, with the list of files, and the last ones.
bool TDisc::Verify(TIMAPI2BurnVerificationLevel level) {
  constexpr int64_t kQuick = 512;
  ShowPhase(Verifying, 0);
  if (!Look()) return FailWith(FAction, {kNotVerified});
  TXorriso xorriso(FAction);
  xorriso.Add("-md5", {"on"}).Add("-dev", {FAddress});
  if (level == Full || FBlocks <= 2 * kQuick) {
    xorriso.Add("-check_media", {"use=outdev", "what=disc", "--"});
  } else {
    xorriso.Add("-check_media", {"use=outdev", "what=disc", "max_lba=" + std::to_string(kQuick - 1), "--"});
    xorriso.Add("-check_media", {"use=outdev", "what=disc", "min_lba=" + std::to_string(FBlocks - kQuick), "--"});
  }
  const bool isRead = xorriso.Run();
  const bool isGood = isRead && std::ranges::none_of(xorriso.GetResults(), [](const std::string& line) {
                        return line.ends_with("unreadable") || line.ends_with("md5_mismatch");
                      });
  return isGood || FailWith(FAction, {kNotVerified});
}

bool TDisc::IsSameAs(const std::string& imageFile, bool isQuick) {
  constexpr off_t kStep = 1 << 20;
  const TFileHandle image(open(imageFile.c_str(), O_RDONLY | O_CLOEXEC));
  const TFileHandle disc(open(FAddress.substr(IsFile() ? kFile.size() : 0).c_str(), O_RDONLY | O_CLOEXEC));
  struct stat info {};
  if (!image.IsOpen() || !disc.IsOpen() || fstat(image.Get(), &info) != 0) return false;
  posix_fadvise(disc.Get(), 0, 0, POSIX_FADV_DONTNEED);  // what the disc has, not what the system remembers
  std::string expected(kStep, '\0'), found(kStep, '\0');
  for (off_t at = 0; at < info.st_size; at += kStep) {
    if (FAction.IsEnding()) return false;
    if (isQuick && at == kStep) at = std::max(at, info.st_size - kStep);
    const size_t size = size_t(std::min<off_t>(kStep, info.st_size - at));
    if (pread(image.Get(), expected.data(), size, at) != ssize_t(size) || pread(disc.Get(), found.data(), size, at) != ssize_t(size))
      return false;
    if (std::string_view(expected).substr(0, size) != std::string_view(found).substr(0, size)) return false;
  }
  return true;
}

// ---- Erasing and the tray --------------------------------------------------------------------------------------------------------------

bool TDisc::Erase(bool isQuick) {
  if (IsFile()) {
    const std::string path = FAddress.substr(kFile.size());
    return !FileOps::Exists(path) || truncate(path.c_str(), 0) == 0 || FailWith(FAction, {SystemMessage(errno)});
  }
  TXorriso xorriso(FAction);
  xorriso.OnProgress = [this](const std::string& message) {
    if (const int percent = PercentIn(message); percent >= 0) FAction.SendProgress("Erasing..", percent);
  };
  return xorriso.Add("-outdev", {FAddress}).Add("-blank", {isQuick ? "fast" : "all"}).Run();
}

bool TDisc::Eject() { return TXorriso(FAction).Add("-outdev", {FAddress}).Add("-eject", {"out"}).Run(); }

}  // namespace Brantex
