#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

enum class TMwDotNetToolType { ttNone, ttFramework, ttSDK, ttBoth };
CORVANE_ENUM(TMwDotNetToolType, "ttNone", "ttFramework", "ttSDK", "ttBoth")
enum class TMwDotNetArchitectureVer { ta32, ta64 };
CORVANE_ENUM(TMwDotNetArchitectureVer, "ta32: 32-bit", "ta64: 64-bit")

// One installed version of the .NET framework. The 64-bit folders are what a 32-bit program finds beside its own ones: only a framework with one
// set of tools for all machines has them here.
class TMwDotNetFrameWork {
 public:
  const std::string& GetFrameWorkVersion() const { return FFrameWorkVersion; }  // "v4.0"
  const std::string& GetFrameWorkLocation() const { return FFrameWorkLocation; }
  std::string GetFrameWork64Location() const { return FIsForAll ? FFrameWorkLocation : std::string(); }
  const std::string& GetSDKLocation() const { return FSDKLocation; }  // empty when there is no SDK
  std::string GetSDK64Location() const { return FIsForAll ? FSDKLocation : std::string(); }
  const std::string& GetCLRVersion() const { return FCLRVersion; }
  const std::string& GetCustomActionDirectory() const { return FCustomActionDir; }
  int GetFrameWorkVersionBigInt() const { return FVersionInt; }
  // Where the tool is, or would be; its name has no case. A tool that the framework lacks is looked for in the one that stands in for it.
  std::string GetToolPath(const std::string& toolName, TMwDotNetToolType toolType, TMwDotNetArchitectureVer architecture) const;

 private:
  friend class TDotNetFrameWorkInfoService;
  std::string FindTool(const std::string& folder, const std::string& name) const;

  std::string FFrameWorkVersion, FFrameWorkLocation, FBackupFramework, FSDKLocation, FCLRVersion, FCustomActionDir;
  std::map<std::string, std::string, Text::LessNoCase> FOtherNames;  // of tools
  int FVersionInt = 0;
  bool FIsForAll = false;
};
using PDotNetFrameWork = std::shared_ptr<const TMwDotNetFrameWork>;

// Which of the versions that DotNetConfig.xml lists are installed. The registry names the folder in which they lie; without it they are those of
// the system's Mono.
class TDotNetFrameWorkInfoService {
 public:
  int GetInstalledFrameWorkCount() const { return int(FFrameWorkList.size()); }
  PDotNetFrameWork GetFrameWork(int index) const { return FFrameWorkList.at(size_t(index)); }
  PDotNetFrameWork GetFrameWorkByVersion(std::string_view version) const;  // null when it is not installed
  PDotNetFrameWork GetHighestFramework() const;                            // null when there is none
  const std::string& GetInstallRoot() const { return FInstallRoot; }       // the folder in which they lie; empty when there are none
  bool IsMono() const;                                                     // no registry names another folder
  void Refresh();                                                          // raises when the file is missing or damaged

 private:
  std::string FInstallRoot;
  std::vector<PDotNetFrameWork> FFrameWorkList;
};

TDotNetFrameWorkInfoService& DotNetFrameWorkInfoService();  // the process's one; looks around at its first use
int VersionToBigInt(std::string_view version);              // 40 for "v4.0.30319"; 0 when it is no version

}  // namespace Brantex
