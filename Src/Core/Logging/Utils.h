#pragma once
#include <string>

// The names of log archives.
namespace Brantex {

// The folder and the name without its extension; every sign but letters of any alphabet, digits, "_", " " and "-" becomes "_".
std::string SanitiseText(const std::string& fileName);
std::string SanitiseTextOld(const std::string& fileName);      // the rule of older archives: " ", "-" and "ä" become "_" too
std::string SanitiseLogFileName(const std::string& fileName);  // as SanitiseText, with the extension
bool IsMwLogArchiveDB(const std::string& fileName);            // ends in ".log5" or ".log4"
void CheckLogFileExtension(const std::string& fileName);       // raises when it has another one

// Runs of a project at the same time can't share its log. Each but the first has one beside it, with a number from 2 on.
std::string LogBeside(const std::string& fileName, int number);
bool IsLogBeside(const std::string& fileName);

constexpr const char* cLogFileLocked = "Log file is locked by another Corvane instance";

bool IsLogFileReadOnly(const std::string& fileName);  // exists, and nobody may write it

// False, with the reason, when the archive can't be written now: read-only, or in use by another program. A missing file can. Asks through
// the database: closing a plain file handle would take away the lock of an archive that this program has open.
bool IsLogFileWritable(const std::string& fileName, std::string& errorMessage);

}  // namespace Brantex
