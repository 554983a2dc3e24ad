#include "Core/Logging/Archive.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "Core/Logging/ArchiveDB.h"
#include "Core/Logging/History.h"
#include "Core/Logging/LogExporter.h"
#include "Core/Logging/Utils.h"
#include "Core/Utils/ErrorReport.h"
#include "Platform/FileHandle.h"
#include "Platform/Files.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// What the archive did about a failure stands, whether anybody hears of it or not.
void Report(const std::string& message) {
  try {
    ReportGlobalError(message);
  } catch (const std::exception&) {
  }
}

// build.log5 becomes build.1.log5, or the first number that is free.
std::string NumberedName(const std::string& fileName) {
  std::filesystem::path path(fileName);
  for (int n = 1;; ++n) {
    std::filesystem::path name = path;
    name.replace_filename(path.stem().string() + "." + std::to_string(n) + path.extension().string());
    if (!std::filesystem::exists(name)) return name.string();
  }
}

void CopyArchive(const std::string& from, const std::string& to, bool overwriteExisting) {
  if (!std::filesystem::exists(from)) throw Exception("Error : Original log file " + from + " not found.");
  std::string inUse;
  if (!IsLogFileWritable(to, inUse)) throw Exception("Error saving log file as : " + to + "\r\n" + inUse);
  std::error_code error;
  auto how = overwriteExisting ? std::filesystem::copy_options::overwrite_existing : std::filesystem::copy_options::none;
  std::filesystem::copy_file(from, to, how, error);
  if (error) throw Exception("Error saving log file as : " + to + "\r\n" + error.message());
}

}  // namespace

TMwLogArchive::TMwLogArchive() = default;
TMwLogArchive::~TMwLogArchive() = default;

template <class F>
void TMwLogArchive::With(F work) {
  TLock lock(FLock);
  if (FLogArchiveDBImpl) work(*FLogArchiveDBImpl);
}

// By the one operation that takes a record of its kind.
template <class... T>
void TMwLogArchive::WriteByKind(const IMessage& message, void (TMwLogArchiveDBImpl::*... operations)(const T&)) {
  ((message.MsgID == T::MsgID && (WriteBy(operations, *message.As<T>()), true)) || ...);
}

// A failure ends the writing of this build: what follows would hang in the air.
template <class... P, class... A>
void TMwLogArchive::WriteBy(void (TMwLogArchiveDBImpl::*operation)(P...), const A&... message) {
  TLock lock(FLock);
  if (!FLogArchiveDBImpl || FDBErrorCount > 0) return;
  try {
    ((*FLogArchiveDBImpl).*operation)(message...);
  } catch (const std::exception&) {
    ++FDBErrorCount;
    throw;
  }
}

// ---- The file ----

bool TMwLogArchive::Open(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress) {
  if (Text::IsBlank(fileName)) throw Exception("AFileName is blank");
  try {
    TLock lock(FLock);
    InnerOpen(fileName, readOnly, progress);
    return true;
  } catch (const EDatabaseError& e) {
    if (e.Kind != EDatabaseError::Damaged) throw;
    return RecoverFromBrokenLogFile(e);
  }
}

void TMwLogArchive::Close() {
  TLock lock(FLock);
  FLogArchiveDBImpl.reset();
}

bool TMwLogArchive::GetIsOpen() {
  TLock lock(FLock);
  return FLogArchiveDBImpl != nullptr;
}

std::string TMwLogArchive::GetFileName() {
  TLock lock(FLock);
  return FLogArchiveDBImpl ? FLogArchiveDBImpl->GetFileName() : FFileName;
}

std::string TMwLogArchive::GetErrorMessage() {
  TLock lock(FLock);
  return FErrorMessage;
}

bool TMwLogArchive::SaveAs(const std::string& newName, bool overwriteExisting) {
  TLock lock(FLock);
  const std::string current = GetFileName(), fileName = SanitiseLogFileName(newName);
  if (FBuildRunning) throw Exception("Can't close log file while running");
  CheckLogFileExtension(fileName);  // else the copy would overwrite a file of another kind
  FLogArchiveDBImpl.reset();
  if (fileName == current) {
    FFileName = fileName;
    return true;
  }
  try {
    CopyArchive(current, fileName, overwriteExisting);
    InnerOpen(fileName, false, {});
    return true;
  } catch (const std::exception&) {
    Reopen(current);
    throw;
  }
}

void TMwLogArchive::PackLogfile(const TDBProgressCallback& progress) {
  With([&](TMwLogArchiveDBImpl& db) { db.PackLogfile(progress); });
}

bool TMwLogArchive::RecoverFromBrokenLogFile(const EDatabaseError& error) {
  std::vector<std::string> report = {"An error occurred while running : " + Text::Replace(error.Message(), "\r\n", " ")};
  TFinally tell([&] { Report(Text::Join(report, "\r\n")); });
  // Only a file that the database can't read is taken out of the way: one that is in use, or on a full disk, is sound.
  if (error.Kind != EDatabaseError::Damaged) throw error;
  TLock lock(FLock);
  return ReplaceDamagedFile(report);
}

// ---- Stored builds ----

void TMwLogArchive::Clear() {
  With([](TMwLogArchiveDBImpl& db) { db.DeleteAllData(); });
}

void TMwLogArchive::DeleteBuildLog(const std::string& buildID) {
  With([&](TMwLogArchiveDBImpl& db) { db.DeleteBuildLog(buildID); });
}

// ---- Exports ----

bool TMwLogArchive::ExportBuildLog(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                                   const std::string& projectFileName, std::string& outputFileName, TMwLogExportOptions options) {
  return Export({format, buildID, logTitle, projectFileName, options}, outputFileName);
}

bool TMwLogArchive::ExportBuildLogTarget(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                                         const std::string& projectFileName, const std::string& targetID, std::string& outputFileName,
                                         TMwLogExportOptions options) {
  return Export({format, buildID, logTitle, projectFileName, options, TLogExportRequest::ActionList, targetID}, outputFileName);
}

bool TMwLogArchive::ExportBuildLogAction(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                                         const std::string& projectFileName, const std::string& actionID, bool recurse,
                                         std::string& outputFileName, TMwLogExportOptions options) {
  return Export({format, buildID, logTitle, projectFileName, options, TLogExportRequest::Action, actionID, recurse}, outputFileName);
}

// ---- The running build ----

void TMwLogArchive::Write(const IMessage& message) {
  if (auto start = message.As<TCoreBuildStartMessage>()) return StartBuild(*start);
  if (auto end = message.As<TCoreBuildEndMessage>()) return EndBuild(*end);
  using DB = TMwLogArchiveDBImpl;
  WriteByKind(message, &DB::Receiver_LogMessage, &DB::Receiver_StartAction, &DB::Receiver_EndAction, &DB::Receiver_ActionChildrenDone,
              &DB::Receiver_StartMessageGroup, &DB::Receiver_EndMessageGroup, &DB::Receiver_StartActionList, &DB::Receiver_EndActionList,
              &DB::Receiver_LogTargetMessage, &DB::Receiver_SetActionLogTitle, &DB::Receiver_SetLogTitle);
}

void TMwLogArchive::Receiver_TerminateBuildNOW() { WriteBy(&TMwLogArchiveDBImpl::Receiver_TerminateBuildNOW); }

bool TMwLogArchive::GetIsIncomplete() {
  TLock lock(FLock);
  return FDBErrorCount > 0;
}

void TMwLogArchive::WaitForBuildFinish() {
  while (FBuildRunning && GetIsOpen()) {
    if (MainThread::IsCurrent()) MainThread::Pump(5);
    else std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
}

// ---- What these are made of ----

void TMwLogArchive::InnerOpen(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress) {
  FLogArchiveDBImpl.reset();
  FFileName = fileName;
  FErrorMessage.clear();
  try {
    FLogArchiveDBImpl = std::make_unique<TMwLogArchiveDBImpl>(fileName, readOnly, progress);
    FDBErrorCount = 0;
  } catch (const std::exception& e) {
    FErrorMessage = e.what();
    throw;
  }
}

void TMwLogArchive::Reopen(const std::string& fileName) {
  try {
    InnerOpen(fileName, false, {});
  } catch (const std::exception&) {  // the caller hears of the first failure
  }
}

bool TMwLogArchive::ReplaceDamagedFile(std::vector<std::string>& report) {
  std::string fileName = GetFileName();
  report.push_back("The log file " + std::filesystem::path(fileName).filename().string() + " is corrupt.");
  FLogArchiveDBImpl.reset();
  fileName = SanitiseLogFileName(fileName);
  std::string newName = NumberedName(fileName);
  report.push_back("The corrupt log file will be renamed to " + newName);
  std::error_code error;
  std::filesystem::rename(fileName, newName, error);
  if (error) report.push_back("Failed to rename log file : " + error.message());
  try {
    if (!error) CreateNewFileLike(fileName, newName);
    InnerOpen(fileName, false, {});
    if (FBuildRunning) ++FDBErrorCount;  // the new file knows nothing of this build
    return true;
  } catch (const std::exception& e) {
    report.push_back("Failed to reopen log file : " + std::string(e.what()));
    throw;
  }
}

TDatabase* TMwLogArchive::DatabaseToRead() {
  WriteBy(&TMwLogArchiveDBImpl::WriteWaitingRows);
  return FLogArchiveDBImpl ? &FLogArchiveDBImpl->GetDatabase() : nullptr;
}

bool TMwLogArchive::Export(const TLogExportRequest& request, std::string& outputFileName) {
  TLock lock(FLock);
  TDatabase* database = DatabaseToRead();
  return database && ExportLog(*database, request, outputFileName);
}

void TMwLogArchive::StartBuild(const TCoreBuildStartMessage& message) {
  TLock lock(FLock);
  FBuildRunning = true;
  FDBErrorCount = 0;
  FFile = TFileHandle(open(FFileName.c_str(), O_PATH | O_CLOEXEC));  // for any other kind closing would give up the archive's lock
  try {
    if (!FCommitter.joinable()) FCommitter = std::jthread([this](std::stop_token stop) { CommitInTime(stop); });
  } catch (const std::system_error&) {  // no thread to be had: what a quiet run has written waits for its next message
  }
  WriteBy(&TMwLogArchiveDBImpl::Receiver_StartBuild, message, FMaxEntries);
  FBuildChanged.notify_all();
}

// Written also after a failure: else a build that failed would stand in the history as a running one.
void TMwLogArchive::EndBuild(const TCoreBuildEndMessage& message) {
  TLock lock(FLock);
  TFinally finished([this] {
    FBuildRunning = false;
    FBuildChanged.notify_all();
  });
  if (!FLogArchiveDBImpl) return;
  try {
    FLogArchiveDBImpl->Receiver_EndBuild(message, FMaxEntries, FDBErrorCount > 0);
  } catch (const std::exception&) {
    ++FDBErrorCount;
    throw;
  }
  KeepWhatWasDeleted();
}

// Builds clean up the folder that they lie in: "git clean -fdx" takes the log along.
void TMwLogArchive::KeepWhatWasDeleted() {
  struct stat file;
  if (!FFile.IsOpen() || fstat(FFile.Get(), &file) != 0 || file.st_nlink > 0) return;
  try {
    std::string name = FFileName;
    for (int beside = 2; std::filesystem::exists(name) && !RemoveOlderState(name); ++beside) name = LogBeside(FFileName, beside);
    CreateNewFileLike(name, "/proc/self/fd/" + std::to_string(FFile.Get()));
    FLogArchiveDBImpl->GetDatabase().Prepare("VACUUM INTO ?").Run(name);
    const int errors = FDBErrorCount;
    InnerOpen(name, false, {});
    FDBErrorCount = errors;
  } catch (const std::exception&) {  // the folder is gone, too
  }
}

// "git stash pop" brings the log back as it was in the middle of the build.
bool TMwLogArchive::RemoveOlderState(const std::string& name) {
  try {
    const auto latest = TMwLogHistory(TMwLogArchiveDBImpl(name, false, {}).GetDatabase()).GetLatestBuild();
    const auto own = TMwLogHistory(FLogArchiveDBImpl->GetDatabase()).GetLatestBuild();
    return latest && own && latest->BuildID == own->BuildID && std::filesystem::remove(name);
  } catch (const std::exception&) {  // no log, or another run's
    return false;
  }
}

// One transaction holds two seconds of the log: a killed process loses no more than that, also when it has been silent since.
void TMwLogArchive::CommitInTime(const std::stop_token& stop) {
  SetThreadName("LogCommit");
  TLock lock(FLock);
  while (FBuildChanged.wait(lock, stop, [this] { return FBuildRunning.load(); }) && !stop.stop_requested()) {
    FBuildChanged.wait_for(lock, stop, std::chrono::milliseconds(1500), [this] { return !FBuildRunning; });
    try {
      WriteBy(&TMwLogArchiveDBImpl::Receiver_CommitLog);
    } catch (const std::exception& e) {
      lock.unlock();
      Report(e.what());
      lock.lock();
    }
  }
}

}  // namespace Brantex
