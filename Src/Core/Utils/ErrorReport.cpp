#include "Core/Utils/ErrorReport.h"

#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

TGlobalErrorReportingProcedure report;

// Other users write into the same folder: a file of theirs, or a link, is none of ours.
bool IsOwnFile(const std::string& path) {
  struct stat info {};
  return lstat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode) && info.st_uid == geteuid();
}

}  // namespace

void AssignGlobalErrorReportingProcedure(TGlobalErrorReportingProcedure procedure) { report = std::move(procedure); }

void ReportGlobalError(const std::string& message) {
  if (!report) throw Exception("Unable to report global error : " + message);
  report(message);
}

void WriteBugReportFile(const std::string& text) {
  constexpr int64_t kMost = 0x80000;
  std::string path, temporary;
  try {
    path = TPathUtils::GetTemporaryPath() + "/corvane BugReport.txt";
    std::string earlier = IsOwnFile(path) ? TFileReader::LoadFromFile(path) : std::string();
    if (int64_t(Text::Length(earlier)) > kMost) earlier = Text::SubString(earlier, 1, kMost) + "\r\n(Excess information trimmed.)\r\n";
    temporary = TFileInfo::GetTemporaryFileName("corvane");
    TFileWriter::SaveToFile(temporary, text + "\r\n" + earlier, true);
    std::filesystem::rename(temporary, path);  // takes the place of a link, too
  } catch (const std::exception&) {
    unlink(temporary.c_str());
  }
}

}  // namespace Brantex
