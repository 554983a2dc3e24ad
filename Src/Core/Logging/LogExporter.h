#pragma once
#include <deque>
#include <memory>

#include "Core/Logging/Export.h"
#include "Core/Logging/HistoryItem.h"
#include "Core/Logging/Tables.h"
#include "Platform/Files.h"

namespace Brantex {

struct TLogExportRequest {
  TExportFormat Format;
  std::string BuildID, LogTitle, ProjectFileName;
  TMwLogExportOptions Options;
  enum TPart { Build, ActionList, Action } Part = Build;
  std::string PartID;   // the list or action
  bool Recurse = true;  // with what ran below it
};

// Writes a build, one of its action lists or all runs of one of its actions. An empty file name is replaced by that of a new temporary
// file.
bool ExportLog(TDatabase& database, const TLogExportRequest& request, std::string& outputFileName);

// One row of the log while the exporter stands on it.
struct TLogRow {
  TLogRow(const TStatement& row, TDateTime endOfRun);
  bool IsAction() const { return Type == TLogType::Action; }
  bool InError() const { return Status == TMwActionStatus::bsError || Status == TMwActionStatus::bsErrorIgnored; }
  int64_t LogID;
  TLogType Type;
  TDateTime StartTime, EndTime;  // that of the run when it has not ended
  std::string_view ItemName, ActionName, ActionType, ActionID, OriginalActionID;
  int Instance;
  TMwActionStatus Status;
  bool Result, Hidden, HasChildErrors, HasEnded;
};

constexpr size_t cBufferSize = 131072;  // so much of a log is written at once

// Walks the log from the top down and leaves the form of the file to its descendants.
class TLogExporter {
 public:
  TLogExporter(TDatabase& database, const TLogExportRequest& request);
  virtual ~TLogExporter() = default;
  void Write(const std::string& fileName);

 protected:
  virtual void WriteHeader() = 0;
  virtual void WriteFooter() = 0;
  virtual void StartRow(const TLogRow& row, int indent) = 0;
  virtual void EndRow(const TLogRow& row, int indent) {}
  virtual void WriteMessages(TStatement& messages, int indent) = 0;  // columns: Message, Tag
  virtual const char* StartOfActionList() const = 0;                 // the SQL column that says where the export of an action list begins
  // Whether it also has the lines of action lists. Of failures alone it then gets all rows, since it shows what they lie in.
  virtual bool HasContext() const { return false; }

  bool Has(TMwLogExportOption option) const { return FRequest.Options.Has(option); }
  void Flush(size_t atLeast);  // what was not yet written, when it is so much
  enum TOutcome { Failed, Succeeded, Running, Stopped, BrokeOff };
  TOutcome Outcome() const;
  std::string OutcomeText() const;

  const TLogExportRequest& FRequest;
  TMwBuildHistoryItem FBuild;
  const bool FWasKilled;
  const TDateTime FEndTime;        // of a killed run its last sign of life
  int FHours, FMinutes, FSeconds;  // until then
  std::string FOut;                // what was not yet written
  TDatabase& FDatabase;
  TStatement FMessages;

 private:
  std::vector<int64_t> StartIDs();
  TOutcome OutcomeOfList() const;
  TStatement& RowsAt(size_t depth);
  void WalkLevel(int64_t id, size_t depth);
  bool IsKept(const TLogRow& row, bool levelHasErrors) const;
  TDateTime LastSignOfLife(TDatabase& database) const;

  std::deque<TStatement> FRows;  // one for each level of the walk, so that no level is held in memory
  std::unique_ptr<TFileReplacement> FFile;
};

std::unique_ptr<TLogExporter> NewXmlLogExporter(TDatabase& database, const TLogExportRequest& request);
std::unique_ptr<TLogExporter> NewTextLogExporter(TDatabase& database, const TLogExportRequest& request);
std::unique_ptr<TLogExporter> NewLogPageExporter(TDatabase& database, const TLogExportRequest& request);

const char* StatusText(TMwActionStatus status);

}  // namespace Brantex
