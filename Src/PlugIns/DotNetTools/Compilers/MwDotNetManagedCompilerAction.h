#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

enum class TDotNetTarget { Exe, Lib, Module, WindowsExe };
CORVANE_ENUM(TDotNetTarget, "Exe", "Lib", "Module", "WindowsExe")
enum class TDotNetDebugOptions { DebugOff, DebugFull, DebugPDBOnly };
CORVANE_ENUM(TDotNetDebugOptions, "DebugOff", "DebugFull", "DebugPDBOnly")
enum class TDotNetWarningLevels { WarnOff, WarnLevel1, WarnLevel2, WarnLevel3, WarnLevel4 };
CORVANE_ENUM(TDotNetWarningLevels, "WarnOff", "WarnLevel1", "WarnLevel2", "WarnLevel3", "WarnLevel4")

// What a project file names: no sign in it parts it from others, and none stands for a variable.
struct TProjectItem {
  enum TKind { Source, Reference, Win32Resource, Resource, Embedded, License } Kind;
  std::string File;
  std::string Place = {};  // where the project shows it, wherever a link leads
};

// What a project file says about a compilation; reading one begins with these values.
struct TCompilerOptions {
  bool Optimize = false, WarnAsError = false;
  TDotNetTarget Target = TDotNetTarget::Lib;
  TDotNetDebugOptions Debug = TDotNetDebugOptions::DebugFull;
  TFileName OutputFile;
  TFolderName RecurseDir, ProjectDir;
  TPathText Modules, References, LinkResources, Resources, Icon, Win32Resources, RecurseFiles, Files;
  std::string SupressWarnings, Defines, BaseAddress, CodePage, MainClass;
  std::vector<TProjectItem> Items;
};

// What tells one compiler from another.
struct TCompilerInfo {
  const char* Program;
  const char *ErrorMark, *WarningMark;  // in the lines that are counted
};

// Lines for the compiler's options.
struct TFlagLine {
  bool IsSet;
  const char* Line;
};
inline void AddFlags(TStrings& lines, std::initializer_list<TFlagLine> flags) {
  for (const TFlagLine& flag : flags) {
    if (flag.IsSet) lines.Add(flag.Line);
  }
}

inline std::string WarningLine(TDotNetWarningLevels level) { return "/warn:" + std::to_string(int(level)); }

// Base of the actions that run a .NET compiler. It gets its options in a file, one on each line, so no value may hold a line break.
class TMwManagedCompilerAction : public TMwDotNetAction, public TCompilerOptions {
 public:
  CORVANE_CLASS(TMwManagedCompilerAction)
  explicit TMwManagedCompilerAction(const TCompilerInfo& info) : FInfo(info) {}
  void Init() override;
  bool Execute() override;
  std::string GetFormattedDescription() override;
  std::string GetObjectLockID() override;  // the file of the options has one name for each folder
  bool Validate(TMwActionValidationError& error) override;
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return FInfo.Program; }

  virtual void ResetOptions();
  virtual bool IsCompactFramework() { return false; }

  // Runs another tool and logs what it says; its exit code, or -1 when it could not be started.
  int RunTool(const std::string& program, const std::vector<std::string>& arguments, const std::string& folder, TStrings* output = nullptr);
  std::string FindSDKTool(const std::string& name);  // where it is, or would be

  bool NoLogo = false, OutputInUTF8 = false, CopyConfigFiles = false, KeepResponseFile = true;
  std::string ConfigName;
  TPathText LibLocations;
  std::string RootNameSpace;
  TFileName ProjectFile, CFResGen;
  TFolderName SDKPath;

 protected:
  // The compiler's options; a compiler adds its own ones first.
  virtual bool GenerateResponseFile(const std::string& projectDir, TStrings& lines);
  virtual bool NeedsFiles() { return Files.empty(); }
  bool GetCommandLine(TCommandLine& builder) override;
  bool AfterGetCommandLine() override;
  std::string GetStartingDir(const std::string& exe) override;
  void OnStdOutData(TMwProcess& process, const std::string& text) override;
  void OnStdErrData(TMwProcess& process, const std::string& text) override;
  void ReportResult(bool success) override;
  bool InterpretResult(int exitCode) override;
  void OnSuccess(int exitCode) override;

  // Each adds what a value asks for. False, once it is logged, when it can't be expanded or holds a line break.
  bool AddLine(TStrings& lines, const std::string& caption, const std::string& line);
  bool AddOptionToResponseFile(TStrings& lines, const char* name, const std::string& caption, const std::string& value,
                               bool isPath = false);
  bool AddMultiplePathsToResponseFile(TStrings& lines, const char* name, const std::string& caption, const std::string& value);
  bool AddItems(TStrings& lines, const std::string& option, TProjectItem::TKind kind);  // of the project
  bool WriteOptions(const std::string& path, const TStrings& lines, const char* what);

 private:
  bool AddResources(TStrings& lines, const char* name, const char* caption, const std::string& list, const std::string& projectDir);
  bool AddEmbeddedItems(TStrings& lines, const std::string& projectDir);
  bool AddResource(TStrings& lines, const std::string& name, const std::string& file, const std::string& identifier);
  bool GetIdentifier(const std::string& place, const std::string& projectDir, std::string& identifier);
  bool LogFinding(const std::string& line);  // false: it is neither an error nor a warning
  bool AddRecursion(TStrings& lines);
  bool AddFiles(TStrings& lines);

  const TCompilerInfo& FInfo;
  std::string FResponseFileName;
  int FErrorCount = 0, FWarningCount = 0;
  std::vector<std::string> FRest;  // of the error output: the result says what it is
};

}  // namespace Brantex
