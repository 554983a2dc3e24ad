#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Scripting/DotNetFrameWork.h"

namespace Brantex {

// Base of all actions that run a command-line tool of the .NET framework or of one of its SDKs: which version is used, and where its tools
// are. A descendant names the tool and builds its arguments.
class TMwDotNetAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwDotNetAction)
  void Init() override;
  bool Validate(TMwActionValidationError& error) override;

  virtual std::string GetMinimumSDKVersion() { return "v1.0"; }
  virtual TMwDotNetToolType GetDotNetToolType() = 0;
  virtual std::string GetDotNetTool() = 0;  // the file's name, such as "gacutil.exe"

  bool OverrideSDKDefault = false;  // uses the version below in place of the configured one
  TMwDotNetArchitectureVer Architecture = TMwDotNetArchitectureVer::ta32;
  std::string GetSDKVersion();                   // the version that a run uses, "None" when there is none
  void SetSDKVersion(const std::string& value);  // dropped while the default is not overridden

  bool IsValidSDKVersion(const std::string& version);  // at least the minimum
  std::string GetFrameWorkPath();                      // this and the next are empty when the version is not installed
  std::string GetSDKPath();

 protected:
  std::string GetExecutable() override;
  bool BeforeGetCommandLine() override;

 private:
  bool IsSDKVersionStored() { return OverrideSDKDefault; }
  std::string FSDKVersion;
};

// Null where nobody can say which there are: DotNetConfig.xml is missing or damaged.
const TDotNetFrameWorkInfoService* InstalledFrameworks();

// The version that the machine's settings name, as installed; "None" when there is no such framework. For an SDK the next best version that
// has one.
std::string GetDefaultFrameworkVersion();
std::string GetDefaultSDKVersion();

}  // namespace Brantex
