#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Assembles programs written in the framework's intermediate language.
class TMwMSILAssemblerAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwMSILAssemblerAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + SourceFile + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "ilasm.exe"; }

  TPathText SourceFile;  // one a line
  bool OverrideFileAlignment = false, OverrideImageBase = false, OverrideImageFlags = false, OverrideImageSubsystem = false;
  int FileAlignment = 0, ImageBase = 0, ImageFlags = 0, ImageSubsystem = 0;
  bool UseKey = false;
  std::string Key;  // a file, or "@" and the name of a key source
  TFileName ResourceFile, OutputFile;
  bool BuildDLL = false, Debug = false, Quiet = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool AddKey(TCommandLine& builder);
};

}  // namespace Brantex
