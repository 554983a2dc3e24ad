#pragma once
#include "Core/Actions/BreakPoint.h"
#include "Core/ProjectObjects/SideFile.h"

namespace Brantex {

// The breakpoints of a project, kept in a file beside the project's with the extension ".cvpbrk".
class TProjectDebuggingInfo {
 public:
  explicit TProjectDebuggingInfo(const std::string& projectFileName) { SetProjectFilename(projectFileName); }
  void SetProjectFilename(const std::string& projectFileName);  // an empty name changes nothing
  const std::shared_ptr<TActionBreakPointList>& GetBreakpoints() const { return FBreakPoints; }
  void SetBreakpoints(const TActionBreakPointList& list);
  bool GetModified() const { return FModified; }
  void Load();  // nothing when there is no file. Both raise with the name of the file.
  void Save();

 private:
  TSideFile FFile{".cvpbrk", "project debugging information", "project debugging info"};
  std::shared_ptr<TActionBreakPointList> FBreakPoints = std::make_shared<TActionBreakPointList>();
  bool FModified = false;
};

}  // namespace Brantex
