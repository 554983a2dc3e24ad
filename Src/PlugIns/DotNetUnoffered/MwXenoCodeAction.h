#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

enum class TXenoCodeVersion { XenoCode2004, XenoCode2005, XenoCode2006, XenoCode2007, XenoCode2008 };
CORVANE_ENUM(TXenoCodeVersion, "XenoCode2004", "XenoCode2005", "XenoCode2006", "XenoCode2007", "XenoCode2008")
enum class TXenoCodePreset { xcpUseDefault, xcpAgressive, xcpConservative, xcpNull, xpcSize, xpcMeta };
CORVANE_ENUM(TXenoCodePreset, "xcpUseDefault", "xcpAgressive", "xcpConservative", "xcpNull", "xpcSize", "xpcMeta")

// Where the tool of each version is, and which version new actions use. What isn't told is looked for.
class TMwXenoCodeOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwXenoCodeOptions)
  TMwXenoCodeOptions() : TMwOptionsObject({.Name = "XenoCode", .Key = "XenoCode", .Category = ".Net Tools"}) {}
  std::string GetLocation(TXenoCodeVersion version);
  TXenoCodeVersion GetXenoCodeVersion();

  std::string XenoCodeLocation, XenoCode2005Location, XenoCode2006Location, XenoCode2007Location, XenoCode2008Location;
  std::string XenoCodeVersion;  // the name of a TXenoCodeVersion; empty: the newest that is there
};

class TMwXenoCodeAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwXenoCodeAction)
  void Init() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ConfigFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  TFileName ConfigFile, MapFile, MSIPath;
  TFolderName OutputFolder;
  std::shared_ptr<TStrings> Watermarks = New<TStrings>();
  TXenoCodePreset Preset = TXenoCodePreset::xcpUseDefault;
  TSecretText PassPhrase;
  std::string PathPrefix, PathReplacement;
  bool EncryptStrings = false, SuppressMarker = false;
  TXenoCodeVersion XenoCodeVersion = TXenoCodeVersion::XenoCode2008;

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool GetCommandLine(TCommandLine& builder) override;
  bool InterpretResult(int exitCode) override;

 private:
  bool AddOutputFolder(TCommandLine& builder);
  bool AddPreset(TCommandLine& builder);
  bool AddPathMap(TCommandLine& builder);
};

}  // namespace Brantex
