#include "PlugIns/Internet/FTP/MirrorAction.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/FileSpec.h"
#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Serialization/Problems.h"
#include "Core/Utils/FileInfo.h"
#include "Core/Utils/FileOps.h"
#include "Core/Utils/Masks.h"
#include "Core/Utils/PathFaults.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/TextParts.h"
#include "Platform/Files.h"
#include "PlugIns/Internet/FTP/TransferActions.h"

namespace Brantex {
namespace {

constexpr const char* kTimeoutAdvice =
    "A read timeout has occurred on the command channel.\r\n"
    "Read timeouts can occur due to long periods of the command channel not being active, e.g. when uploading a large file.\r\n"
    "There are two ways to stop this from occuring. \r\n"
    "1. Activate the NOOPs for the ftp connection with an appropriate timing.\r\n"
    "2. Check firewall and ftp server settings. They should allow command channels to be dormant for the required period of time.";

// For people: bytes stay bytes, since two sizes are compared.
std::string Bytes(int64_t count) { return std::to_string(count) + " bytes"; }

}  // namespace

// What one run of the action knows.
struct TFTPMirrorAction::TRun {
  TComparison& Common;
  TFTPConnectObject& Connection = Common.Connection;
  const std::string &LocalRoot = Common.LocalRoot, &RemoteRoot = Common.RemoteRoot;
  const bool DeletesOrphans = Common.DeletesOrphans, SetsDates = Common.SetsDates;
  bool HasRefusedDate = false;
  TRemoteFolders Folders{Connection};
  std::set<std::string> Sent;              // paths that the server got
  std::map<std::string, bool> KeepsNames;  // for folders in which something is to be deleted
  std::set<std::string> Kept;              // folders on the server that couldn't be deleted

  // Progress.
  int64_t Total = 0, Done = 0, FileSize = 0, Speed = 0;
  TClock::time_point Started, Reported, Logged;
  int LoggedPercentage = 0;
};

// ---- The run ---------------------------------------------------------------------------------------------------------------------------

bool TFTPMirrorAction::DoFTPOperation(TFTPConnectObject& connection) {
  std::optional<TTimeoutMonitorThread> limit;
  if (EnableTimeout) limit.emplace(*this);
  return TFTPDiffBaseAction::DoFTPOperation(connection);
}

std::string TFTPMirrorAction::WhyFailed(const TComparison& run, const Exception& e) const {
  if (const auto* refusal = dynamic_cast<const EFtpReply*>(&e)) {
    const int code = refusal->Reply.Code;
    const bool lacksFolder =
        IsUpload() && run.HasRemoteDir && run.RemoteRoot.empty() && code == 550;  // else a new folder would empty the one here
    const char* hint = lacksFolder ? "\r\nIf the folder isn't there yet, FTP Create Directory makes it, with nofailifdirexists = true" : "";
    return "FTP Mirror failed with reply error [" + e.Message() + "] and response code [" + std::to_string(code) +
           "].\r\nReply errors are typically caused by the server responding to a request incorrectly." + hint;
  }
  if (dynamic_cast<const ESocketTimeout*>(&e)) return kTimeoutAdvice;
  if (dynamic_cast<const ESocketError*>(&e)) {
    return "FTP Mirror failed with socket error [" + e.Message() +
           "].\r\nSocket errors are typically caused by the server disconnecting, or a firewall interrupting the connection.";
  }
  return TFTPDiffBaseAction::WhyFailed(run, e);
}

bool TFTPMirrorAction::Finish(TComparison& common, const TMirrorPlan& plan) {
  TRun run{common};
  run.Total = plan.BytesToTransfer();
  HookProgress(run);
  const auto start = TClock::now();
  LogInfo(IsUpload() ? "Uploading Files..." : "Downloading Files...");
  for (const TMirrorStep& step : plan.Steps()) {
    GoOn(common);
    if (step.Folder && common.Failures > 0) break;  // what failed may be the new name of what would go now
    if (!step.Folder || KeepsNames(run, plan, *step.Folder)) Carry(run, step);
  }
  std::string renamed;
  for (const auto& [path, isKept] : run.KeepsNames) renamed += isKept ? "" : "\r\n" + JoinRemotePath(run.RemoteRoot, path);
  if (!renamed.empty()) {
    LogWarning("The server doesn't list all names as they were sent, so that nobody can tell its files apart. Nothing is deleted in:" +
               renamed);
  }
  if (!run.Kept.empty()) {
    std::string lines;
    for (const std::string& path : run.Kept) lines += "\r\n" + path;
    LogWarning("Not deleted, since they hold something that the server doesn't show, such as a link that leads nowhere:" + lines);
  }
  LogInfo("Mirror completed in [" + std::to_string(MillisecondsSince(start)) + "] ms");
  if (common.Failures > 0) {
    throw Exception(std::string("Not everything could be mirrored") + (run.DeletesOrphans ? ", so nothing was deleted" : "") +
                    ". The errors above say why");
  }
  return true;
}

// Where the server stores a name in another form, the file that was just sent looks like one that isn't here.
bool TFTPMirrorAction::KeepsNames(TRun& run, const TMirrorPlan& plan, const std::string& folder) {
  const std::vector<std::string>& sent = plan.NewNames(folder);
  if (sent.empty() || !IsUpload()) return true;
  const auto [found, isNew] = run.KeepsNames.try_emplace(folder, true);
  if (!isNew) return found->second;
  TFtpClient& client = run.Connection.Client();
  run.Folders = TRemoteFolders(run.Connection);
  client.ChangeFolder(JoinRemotePath(run.RemoteRoot, folder));
  std::set<std::string> listed;
  bool isWhole = true;
  for (TFtpEntry& entry : client.List(&isWhole)) listed.insert(std::move(entry.Name));
  const auto isSent = [&](const std::string& name) {  // else it has gone here since the comparison
    const std::string path = folder.empty() ? name : folder + "/" + name;
    const auto below = run.Sent.lower_bound(path + "/");
    return run.Sent.contains(path) || (below != run.Sent.end() && below->starts_with(path + "/"));
  };
  return found->second = std::ranges::all_of(sent, [&](const std::string& name) {
           return listed.contains(name) || (name.starts_with('.') && !client.ShowsHidden()) || !isSent(name);
         });
}

// ---- One step --------------------------------------------------------------------------------------------------------------------------

// Of a link that leads nowhere, and that it keeps out of its list, a server only says that something is there.
static std::string HiddenDeadLink(TFtpClient& client, std::string folder, const std::string& path) {
  try {
    for (const std::string& name : Text::Split(path, '/')) {
      client.ChangeFolder(folder);
      const auto entries = client.List(nullptr, true);
      folder = JoinRemotePath(folder, name);
      const bool isLink =
          std::ranges::any_of(entries, [&](const TFtpEntry& entry) { return entry.Kind == TFtpEntry::Link && entry.Name == name; });
      if (isLink && !client.SizeOf(folder) && client.Send("CWD " + folder).Code / 100 != 2) return folder;
    }
  } catch (const Exception&) {  // the failure itself is told anyway
  }
  return {};
}

void TFTPMirrorAction::Carry(TRun& run, const TMirrorStep& step) {
  try {
    IsUpload() ? CarryUp(run, step) : CarryDown(run, step);
    run.Common.LastCommand = TClock::now();
  } catch (const Exception& e) {
    static constexpr const char* kWork[] = {"transferred", "made", "deleted", "deleted"};
    const bool isNew = IsUpload() && !step.Source.empty() && !step.Replaced;
    const bool mayBeLink = isNew && run.Common.Failures == 0 && run.Connection.IsConnected();
    if (!PassOver(run.Common, "Can't be " + std::string(kWork[step.Kind]) + ": " + step.Target, e)) throw;
    const std::string link = mayBeLink ? HiddenDeadLink(run.Connection.Client(), run.RemoteRoot, step.Target) : std::string();
    if (!link.empty()) LogError(link + " is a link on the server that leads nowhere: delete it there first");
    run.Folders = TRemoteFolders(run.Connection);
  }
}

void TFTPMirrorAction::CarryUp(TRun& run, const TMirrorStep& step) {
  const std::string path = JoinRemotePath(run.RemoteRoot, step.Target);
  switch (step.Kind) {
    case TMirrorStep::Transfer:
      if (!Upload(run, step)) return;
      if (run.DeletesOrphans) run.Sent.insert(step.Target);
      if (run.SetsDates) SetRemoteDate(run, path, step.Entry.Modified);
      return;
    case TMirrorStep::MakeFolder: run.Folders.Enter(path); return void(run.Sent.insert(step.Target));
    case TMirrorStep::DeleteFile: run.Connection.Client().DeleteFile(path); break;
    case TMirrorStep::DeleteFolder:
      if (!DeleteRemoteFolder(run, path)) return;
      break;
  }
  if (LogFiles) LogInfo("Deleted remote orphan [" + path + "]");
}

// False when the server keeps it for something that it doesn't show.
bool TFTPMirrorAction::DeleteRemoteFolder(TRun& run, const std::string& path) {
  TFtpClient& client = run.Connection.Client();
  run.Folders.Enter(run.RemoteRoot);  // nobody deletes the folder in which he is
  try {
    return client.RemoveFolderOrLink(path), true;
  } catch (const EFtpReply& e) {
    if (Text::Lower(e.Message()).find("not empty") == std::string::npos) throw;
    run.Folders.Enter(path);
    for (const TFtpEntry& entry : client.List()) {
      if (!run.Kept.contains(JoinRemotePath(path, entry.Name))) throw;
    }
  }
  run.Kept.insert(path);
  return false;
}

void TFTPMirrorAction::SetRemoteDate(TRun& run, const std::string& path, int64_t time) {
  try {
    run.Connection.Client().SetModifiedTime(path, time + run.Common.SetDateSkew);
  } catch (const EFtpReply& e) {  // the file is there
    if (!std::exchange(run.HasRefusedDate, true)) LogWarning("The server keeps the time of the upload for " + path + ": " + e.Message());
  }
}

void TFTPMirrorAction::CarryDown(TRun& run, const TMirrorStep& step) {
  const std::string path = JoinRemotePath(run.LocalRoot, step.Target), source = JoinRemotePath(run.RemoteRoot, step.Source);
  switch (step.Kind) {
    case TMirrorStep::Transfer: {
      ForceDirectories(FileOps::FolderOf(path));
      if (LogFiles) LogInfo("Downloading [" + source + "] to [" + path + "]");
      const auto start = TClock::now();
      int64_t modified = step.Entry.Modified;
      // A list by minutes doesn't show a further change in the same minute: then the next mirror fetches the file once more.
      if (step.Entry.Precision > 1 && modified + 2 * step.Entry.Precision > time(nullptr) + run.Common.ClockSkew) --modified;
      Download(run, source, path, step.Entry.Size);
      if (LogFiles) LogInfo("Downloaded [" + source + "] to [" + path + "] in " + std::to_string(MillisecondsSince(start)) + " ms");
      if (MirrorDateTime && step.Entry.Modified >= 0) {
        const timespec times[] = {{0, UTIME_NOW}, {time_t(modified), 0}};
        utimensat(AT_FDCWD, path.c_str(), times, 0);
      }
      return;
    }
    case TMirrorStep::MakeFolder: return ForceDirectories(path);
    case TMirrorStep::DeleteFile: FileOps::Delete(path); break;
    case TMirrorStep::DeleteFolder:
      RemoveUnfinishedFiles(path);  // which no comparison shows
      FileOps::DeleteFolder(path);
      break;
  }
  if (LogFiles) LogInfo("Deleted local orphan [" + path + "]");
}

// ---- Transfers and their retries -------------------------------------------------------------------------------------------------------

void TFTPMirrorAction::Download(TRun& run, const std::string& source, const std::string& path, int64_t size) {
  const int attempts = RetryOptions->Attempts();
  for (int attempt = 1;; ++attempt) {
    try {
      return void(run.Connection.DownloadFile(source, path, {.Overwrite = true, .Size = size}));
    } catch (const EStopped&) {
      throw;
    } catch (const EOSError&) {  // here, which no other try changes
      throw;
    } catch (const Exception& e) {
      if (attempt == attempts) throw;
      LogInfo("Downloading [" + source + "] failed : [" + e.Message() + "].");
    }
    ReconnectForRetry(run, "Download retry [" + std::to_string(attempt) + "] of [" + std::to_string(attempts) + "] for [" + source + "]");
  }
}

// The size that the server's file had before an upload. One that the list doesn't show, or not by this name, may be there all the same.
static int64_t SizeBefore(TFtpClient& client, const std::string& path, const std::optional<TMirrorEntry>& replaced) {
  if (replaced) return replaced->Size;
  const std::string name = FileOps::NameOf(path);
  const bool isPlain = std::ranges::all_of(name, [](char c) { return c > ' ' && c < 127; }) && !name.ends_with('.');
  if (isPlain && (!name.starts_with('.') || client.ShowsHidden())) return TUploadTrace::kMissing;
  return client.SizeOf(path).value_or(TUploadTrace::kMissing);
}

// Dates tell no change in the very second in which a file was sent. Where it gets the time at which it came, one that was made then would be sent
// again.
void TFTPMirrorAction::AwaitNextSecond(const TRun& run, int64_t changed) {
  const int64_t doubt = run.SetsDates ? 0 : 1 + run.Common.ClockSkew - run.Common.LeastSkew, left = changed + doubt + 1 - time(nullptr);
  if (left > 0 && left <= 5) Sleep(uint32_t(left) * 1000);  // not for a list by minutes, nor for a date of tomorrow
}

// False when the file has gone since the comparison.
bool TFTPMirrorAction::Upload(TRun& run, const TMirrorStep& step) {
  const std::string source = JoinRemotePath(run.LocalRoot, step.Source), target = JoinRemotePath(run.RemoteRoot, step.Target);
  const std::string name = FileOps::NameOf(target), folder = target.substr(0, std::max<size_t>(target.rfind('/'), 1));
  const int attempts = RetryOptions->Attempts();
  if (!FileOps::Exists(source)) return LogInfo("Gone meanwhile: " + source), false;
  if (MirrorDateTime && CheckFileDate) AwaitNextSecond(run, step.Entry.Modified);
  const auto version = FileOps::LastWriteTime(source);
  TUploadTrace trace(target, SizeBefore(run.Connection.Client(), target, step.Replaced));
  int64_t from = 0;
  TFtpTransferState sent;  // by all attempts: what the server says of the file counts only for what they did to it
  for (int attempt = 1;; ++attempt) {
    const auto start = TClock::now();
    std::string reason;
    std::exception_ptr failure;
    TFtpTransferState now;
    try {
      run.Folders.Enter(folder);
      if (LogFiles) {
        LogInfo(from > 0 ? "Resuming [" + source + "] to [" + name + "] at [" + Bytes(from) + "]."
                         : "Uploading [" + source + "] to [" + name + "].");
      }
      run.Connection.UploadFile(source, InCurrentFolder(name), from, &now);
      if (LogFiles) LogInfo("Uploaded [" + source + "] to [" + target + "] in " + std::to_string(MillisecondsSince(start)) + " ms");
      return true;
    } catch (const EStopped&) {
      if ((sent.HasBegun || now.HasBegun) && DeleteHalf(run, target, trace)) {
        LogWarning("Uploading [" + target + "] was broken off. Nothing of it stays on the server.");
      }
      throw;
    } catch (const Exception& e) {
      const bool isUnreadable = dynamic_cast<const EOSError*>(&e) && !sent.HasBegun && !now.HasBegun;
      if (isUnreadable) throw;  // here, which no other try changes
      reason = e.Message();
      failure = std::current_exception();
    }
    const bool canResume = from == 0 || now.HasBegun;  // some servers refuse it
    if (now.HasBegun) sent = now;
    LogInfo("Uploading [" + name + "] failed : [" + reason + "].");
    const bool isRefused = !sent.HasBegun && run.Connection.IsConnected();
    if (attempt == attempts && isRefused) std::rethrow_exception(failure);  // there is nothing to look for
    const std::string prefix = "Upload retry [" + std::to_string(attempt) + "] of [" + std::to_string(attempts) + "] for [" + name + "]";
    const bool isBack = ReconnectForRetry(run, prefix);
    std::optional<int64_t> there;
    if (isBack && sent.HasBegun) there = trace.Look(run.Connection.Client());
    const int64_t size = FileOps::SizeOf(source);
    if (sent.SentAll && trace.IsOurs() && there == size) {
      LogWarning(prefix + " : File [" + name + "] has expected size [" + Bytes(size) + "]. Upload complete.");
      return true;
    }
    if (there && there != size) LogWarning(prefix + " : File [" + name + "] size [" + Bytes(*there) + "] does not match.");
    if (attempt < attempts) {
      const bool isSame = FileOps::LastWriteTime(source) == version;
      from =
          RetryOptions->ResumeOnFailedTransfer && canResume && isSame && trace.IsOurs() && there.value_or(0) < size ? there.value_or(0) : 0;
      continue;
    }
    if (sent.HasBegun) DeleteHalf(run, target, trace);
    std::rethrow_exception(failure);
  }
}

bool TFTPMirrorAction::DeleteHalf(TRun& run, const std::string& path, TUploadTrace& trace) {
  if (run.Connection.IsConnected() && trace.DeleteHalf(run.Connection.Client())) return true;
  LogError("Uploading [" + path + "] was broken off: the file on the server may be incomplete.");
  return false;
}

bool TFTPMirrorAction::ReconnectForRetry(TRun& run, const std::string& prefix) {
  LogWarning(prefix);
  if (RetryOptions->EnableRetryDelay) {
    LogWarning(prefix + " : Delaying for [" + std::to_string(RetryOptions->RetryDelay) + "] ms before attempting reconnect.");
    Sleep(uint32_t(std::max(RetryOptions->RetryDelay, 0)));
  }
  if (IsAborted()) throw EStopped();
  LogWarning(prefix + " : Attempting to reset connection...");
  run.Folders = TRemoteFolders(run.Connection);
  try {
    run.Connection.Reconnect(10);
    run.Connection.Client().ChangeFolder(run.RemoteRoot);
    return LogWarning(prefix + " : Connected."), true;
  } catch (const EStopped&) {
    throw;
  } catch (const Exception& e) {
    return LogWarning(prefix + " : Connect errored with [" + e.Message() + "]"), false;
  }
}

// ---- Progress --------------------------------------------------------------------------------------------------------------------------

void TFTPMirrorAction::HookProgress(TRun& run) {
  run.Started = run.Logged = TClock::now();
  const bool isPerFile =
      LoggingOptions->ProgressLoggingEnabled && LoggingOptions->ProgressLoggingMode == TFileTransferProgressMode::OnFilePercentage;
  run.Connection.Progress.Begin = [this, &run, isPerFile](int64_t size) {
    run.LoggedPercentage = 0;
    run.FileSize = std::max<int64_t>(size, 0);
    if (isPerFile) run.Started = TClock::now();
  };
  run.Connection.Progress.Work = [this, &run](int64_t done) {
    if (TClock::now() - run.Reported >= std::chrono::seconds(1)) LogProgress(run, done, false);
  };
  run.Connection.Progress.End = [this, &run] {
    const bool isLogged = LoggingOptions->ProgressLoggingEnabled;  // else thousands of small files would be told one by one
    if (isLogged || TClock::now() - run.Reported >= std::chrono::seconds(1)) LogProgress(run, run.FileSize, isLogged);
    run.Done += run.FileSize;
  };
}

void TFTPMirrorAction::LogProgress(TRun& run, int64_t count, bool force) {
  const TFTPLoggingOptions& options = *LoggingOptions;
  const auto now = run.Reported = TClock::now();
  const bool isPerFile = options.ProgressLoggingEnabled && options.ProgressLoggingMode == TFileTransferProgressMode::OnFilePercentage;
  const int64_t total = isPerFile ? run.FileSize : run.Total, done = isPerFile ? count : count + run.Done;
  const double seconds = std::chrono::duration<double>(now - run.Started).count();
  if (seconds > 0) run.Speed = int64_t(double(done) / seconds);
  const int percentage = total > 0 ? int(double(done) / double(total) * 100 + 0.5) : 0;
  const std::string line = "Prog: " + FormatDateTime("dd/mm/yyyy h:nn:ss ampm", Now()) + " : " + (IsUpload() ? "Upload" : "Download") +
                           " speed : " + SizeText(run.Speed) + "/s " + SizeText(done) + "/" + SizeText(total) + " (" +
                           std::to_string(percentage) + "%) Transfered";
  SendProgress(line, percentage);
  if (!options.ProgressLoggingEnabled) return;
  const bool isDue = options.ProgressLoggingMode == TFileTransferProgressMode::OnTimeElapsed
                         ? MillisecondsSince(run.Logged) > options.ProgressMillisecondInterval
                         : percentage > run.LoggedPercentage + int(options.ProgressPercInterval);
  if (!force && !isDue) return;
  run.Logged = now, run.LoggedPercentage = percentage;
  LogInfo(line);
}

void TFTPMirrorAction::DoTimeout() {
  LogError("FTP Sync Timed Out after " + std::to_string(TimeoutLength) + " minutes.");
  EndAtTimeLimit();
}

// ---- The action in its project ---------------------------------------------------------------------------------------------------------

void TFTPMirrorAction::GetChildren(const TSerializeChildProc& proc) {
  TFTPDiffBaseAction::GetChildren(proc);
  proc(RetryOptions);
  proc(LoggingOptions);
}

void TFTPMirrorAction::AddChildObject(const TSerializable& child) {
  if (auto retry = Supports<TFTPRetryOptions>(child)) TReadingProblems::TakePlace(RetryOptions, retry);
  else if (auto logging = Supports<TFTPLoggingOptions>(child)) TReadingProblems::TakePlace(LoggingOptions, logging);
  else TFTPDiffBaseAction::AddChildObject(child);
}

// clang-format off
const TClass& TFTPMirrorAction::Class() {
  using T = TFTPMirrorAction;
  static const TClass& info = Describe<T, TFTPDiffBaseAction>("TFTPMirrorAction").Deletes()
      .Title("FTP Mirror", "deploy publish sync").HelpPage(11035)
      .StoredAs("action.ftp.mirror")
      .Summary("Makes a folder on a server like one of this machine, or the other way round. Changed files are sent only with one of the "
               "checks.")
      .Sample(R"(action.ftp.mirror
begin
  connectionname = MyServer
  localdir = "%PROJECTDIR%/site"
  specifyremotedir = true
  remotedir = /www
  recursive = true
  mirrordatetime = true
  checkfiledate = true
  checkfilesize = true
  excludelist = "File Mask=*.bak" +
                "File Name=.env" +
                "File Mask=*.cvp*" +
                "File Mask=*.log5*"
  ftp.retry.options
  begin
    transfermaxretries = 3
    retrytransferonallerrors = true
  end
  ftp.logging.options
  begin
    progressloggingenabled = false
  end
end)")
      .Public<&T::RetryOptions>("RetryOptions")
      .Public<&T::LoggingOptions>("LoggingOptions")
      .Published<&T::EnableTimeout>("EnableTimeout").Default(false).Help("Whether the mirror has only a limited time")
      .Published<&T::TimeoutLength>("TimeoutLength").Default(10).Needs("enabletimeout")
          .Help("Minutes, after which it ends and fails; the next one goes on with what is missing");
  return info;
}

}  // namespace Brantex
