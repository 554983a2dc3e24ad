#include "Core/Logging/Tables.h"

namespace Brantex {
namespace {

struct TTable {
  const char* Name;
  std::vector<std::pair<const char*, const char*>> Columns;  // name, type
};

// Ids are GUID texts in upper case, dates the values of TDateTime. AUTOINCREMENT never gives a LogID twice, also after the newest build was
// deleted: the rows of one build are one range of them, and the latest build is the one with the highest.
const std::vector<TTable> tables = {
    {"Log",
     {{"LogID", "INTEGER PRIMARY KEY AUTOINCREMENT"},
      {"ParentID", "INTEGER"},
      {"BuildID", "TEXT"},
      {"ActionID", "TEXT"},
      {"OriginalActionID", "TEXT"},
      {"Instance", "INTEGER"},
      {"LogType", "INTEGER"},
      {"StartTime", "REAL"},
      {"EndTime", "REAL"},
      {"Result", "BOOLEAN"},
      {"ItemName", "TEXT"},
      {"ActionName", "TEXT"},
      {"ActionType", "TEXT"},
      {"Status", "INTEGER"},
      {"Hidden", "BOOLEAN"},
      {"HasChildErrors", "BOOLEAN"}}},
    {"MwMessages", {{"MessageID", "INTEGER PRIMARY KEY"}, {"ParentID", "INTEGER"}, {"Message", "TEXT"}, {"Tag", "INTEGER"}}},
    {"MwAdmin", {{"Property", "TEXT"}, {"IntValue", "INTEGER"}}},
    {"MwBuildHistory",
     {{"BuildID", "TEXT NOT NULL"},
      {"LogID", "INTEGER"},
      {"StartTime", "REAL"},
      {"EndTime", "REAL"},
      {"Result", "BOOLEAN"},
      {"Deleted", "BOOLEAN"},
      {"BuildAutoStarted", "BOOLEAN"},
      {"BuildStopped", "BOOLEAN"},
      {"StartedBy", "TEXT"},
      {"BuildTitle", "TEXT"},
      {"UserNotes", "TEXT"},
      {"ErrorActionID", "TEXT"},
      {"LastError", "TEXT"},
      {"TotalActions", "INTEGER"},
      {"SuccessfulActions", "INTEGER"},
      {"SkippedActions", "INTEGER"},
      {"ErrorActions", "INTEGER"},
      {"IgnoredActions", "INTEGER"}}},
};

// An index on ParentID also orders the children by their own id.
const char* const indexes =
    "CREATE UNIQUE INDEX IF NOT EXISTS \"Xref BuildID ActionID Instance\" ON Log(BuildID, ActionID, Instance);"
    "CREATE INDEX IF NOT EXISTS \"Log ParentID Index\" ON Log(ParentID);"
    "CREATE INDEX IF NOT EXISTS \"MwMessages ParentID Index\" ON MwMessages(ParentID);"
    "CREATE INDEX IF NOT EXISTS \"MwBuildHistory BuildID Index\" ON MwBuildHistory(BuildID);"
    "CREATE INDEX IF NOT EXISTS \"MwBuildHistory LogID Index\" ON MwBuildHistory(LogID);";

int Count(TDatabase& database, const std::string& sql, std::string_view value = {}) {
  TStatement rows = database.Prepare(sql);
  int count = 0;
  for (value.data() ? rows.Open(value) : rows.Open(); rows.Next();) ++count;
  return count;
}

void CreateTable(TDatabase& database, const TTable& table) {
  std::string columns;
  for (auto& [name, type] : table.Columns) columns.append(columns.empty() ? "" : ", ").append(name).append(" ").append(type);
  database.Execute("CREATE TABLE " + std::string(table.Name) + "(" + columns + ")");
}

void AddMissingColumns(TDatabase& database, const TTable& table) {
  for (auto& [name, type] : table.Columns) {
    if (Count(database, "SELECT 1 FROM pragma_table_info('" + std::string(table.Name) + "') WHERE name = ?", name) == 0) {
      database.Execute("ALTER TABLE " + std::string(table.Name) + " ADD COLUMN " + name + " " + type);
    }
  }
}

// All or nothing: a crash leaves the layout that was.
void BuildTables(TDatabase& database) {
  database.Execute("BEGIN");
  for (const TTable& table : tables) {
    if (Count(database, "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", table.Name) == 0) CreateTable(database, table);
    else AddMissingColumns(database, table);
  }
  database.Execute(indexes);
  database.Execute("DELETE FROM MwAdmin WHERE Property = 'Version'");
  database.Run("INSERT INTO MwAdmin(Property, IntValue) VALUES('Version', ?)", cLogTableVersion);
  database.Execute("COMMIT");
}

// Raises when a column is not there: damage can lie in the names too.
void CheckTables(TDatabase& database) {
  for (const TTable& table : tables) {
    std::string columns;
    for (auto& column : table.Columns) columns.append(columns.empty() ? "" : ", ").append(column.first);
    database.Prepare("SELECT " + columns + " FROM " + table.Name);
  }
}

int ReadVersion(TDatabase& database) {
  TStatement version = database.Prepare("SELECT IntValue FROM MwAdmin WHERE Property = 'Version'");
  return version.Open().Next() ? int(version.Int(0)) : 0;
}

}  // namespace

void PrepareLogTables(TDatabase& database, const TDBProgressCallback& progress) {
  if (Count(database, "SELECT 1 FROM sqlite_master") == 0) return BuildTables(database);
  if (Count(database, "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name IN ('Log', 'MwAdmin')") != 2)
    throw Exception("Table does not exist");
  if (ReadVersion(database) >= cLogTableVersion) return CheckTables(database);
  if (progress) progress("Upgrading Log File...", 0, false);
  BuildTables(database);
  if (progress) progress("Upgrading Log File...", 100, true);
}

}  // namespace Brantex
