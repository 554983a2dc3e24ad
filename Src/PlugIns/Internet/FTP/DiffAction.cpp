#include "PlugIns/Internet/FTP/DiffAction.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {

bool TFTPDiffAction::Finish(TComparison& run, const TMirrorPlan& plan) {
  const auto isFolder = [](const TMirrorStep& step) {
    return step.Kind == TMirrorStep::MakeFolder || step.Kind == TMirrorStep::DeleteFolder;
  };
  std::set<std::string> files;
  for (const TMirrorStep& step : plan.Steps()) {
    if (!isFolder(step)) files.insert(step.Target);
  }
  const auto holdsFile = [&](const std::string& folder) {
    const auto below = files.lower_bound(folder + "/");
    return below != files.end() && below->starts_with(folder + "/");
  };
  std::vector<std::string> differences;
  for (const TMirrorStep& step : plan.Steps()) {
    if (!isFolder(step) || IncludeEmptyDirs || holdsFile(step.Target)) differences.push_back(Difference(run, step));
  }
  const std::string total = "Total Differences [" + std::to_string(differences.size()) + "]";
  if (!differences.empty()) return FailWith(*this, {Text::Join(differences, "\r\n"), total});
  LogInfo(total);
  return run.Failures == 0;  // what couldn't be compared has been told
}

// clang-format off
const TClass& TFTPDiffAction::Class() {
  using T = TFTPDiffAction;
  static const TClass& info = Describe<T, TFTPDiffBaseAction>("TFTPDiffAction")
      .Title("FTP Diff", "difference compare changed")
      .StoredAs("action.ftp.diff")
      .Summary("Says what differs between a folder on a server and one of this machine, and fails where something does. It compares as FTP "
               "Mirror does, and changes nothing.")
      .Sample(R"(action.ftp.diff
begin
  connectionname = MyServer
  localdir = "%PROJECTDIR%/site"
  specifyremotedir = true
  remotedir = /www
  recursive = true
  deleteorphans = true
  checkfilesize = true
  mirrordatetime = true
  checkfiledate = true
  excludelist = "File Name=robots.txt"
end)")
      .Redeclare("MirrorOperation").Help("Which side is the one to compare with the other")
      .Redeclare("LocalDir").Help("The folder here")
      .Redeclare("SpecifyRemoteDir").Help("Belongs beside remotedir. Without both the folder counts in which the connection is")
      .Redeclare("RemoteDir").Help("The folder on the server; needs specifyremotedir = true")
      .Redeclare("Recursive").Help("With all folders below; otherwise only the files of the folder itself")
      .Redeclare("IncludeEmptyDirs").Help("Whether folders without files count, too")
      .Redeclare("MirrorDateTime").Help("Needed for checkfiledate")
      .Redeclare("DeleteOrphans").Help("Whether what the source doesn't have is a difference, too. Nothing is deleted, and what is excluded doesn't count")
      .Redeclare("CheckFileCRC").Help("A file of another checksum is a difference, on servers without XCRC one of another size")
      .Redeclare("CheckFileSize").Help("A file of another size is a difference")
      .Redeclare("CheckFileDate")
          .Help("A file that is newer at the source is a difference, and with checkfilesize also one that is older, where the server keeps the "
                "dates of files; counts only with mirrordatetime = true").Needs("mirrordatetime")
      .Redeclare("LogDifferences").Help("Has no effect here: all differences are logged").NoEffect().Hidden()
      .Published<&T::Differences>("Differences").Hidden().Help("Has no effect").NoEffect();
  return info;
}

}  // namespace Brantex
