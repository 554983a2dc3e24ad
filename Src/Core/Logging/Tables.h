#pragma once
#include "Core/Interfaces.h"
#include "Platform/Database.h"

namespace Brantex {

constexpr int cLogTableVersion = 109;

// The tables of a log archive: Log has a row for each build, action list run and action run, MwMessages one for each logged text,
// MwBuildHistory one for each build, which stays when the build's log is deleted, MwAdmin the version of this layout. Makes them in a new
// file. In an older archive it adds what is missing, so that no build is lost, and reports the progress.
void PrepareLogTables(TDatabase& database, const TDBProgressCallback& progress);

// Log.LogType
enum class TLogType { Build = 1, ActionList = 2, Action = 3 };

// A message group stands between two rows of MwMessages: "@STARTGROUP@" + the group's type as one digit + "@" + its name, and "@ENDGROUP".
constexpr std::string_view cStartGroup = "@STARTGROUP@", cEndGroup = "@ENDGROUP";
constexpr std::string_view cFailedWith = "The run failed: ";  // in MwBuildHistory.LastError, before what the runner has said
constexpr std::string_view cLogIncomplete = "The log of this run is incomplete.";  // in MwBuildHistory.LastError, until the build's end
constexpr std::string_view cOnlyPart = "\r\nOnly a part of the project ran.";      // at the end of MwBuildHistory.LastError
constexpr size_t cStartGroupLength = cStartGroup.size() + 2;

}  // namespace Brantex
