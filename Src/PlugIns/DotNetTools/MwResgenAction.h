#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Compiles resource files.
class TMwResGenAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwResGenAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "resgen.exe"; }

  std::shared_ptr<TStrings> InputFiles = New<TStrings>();
  TFileName OutputFile;  // of a single input
  std::string TypeFile;  // only kept for projects that have it
  bool CreateClassFile = false;
  std::string ClassLanguage;
  bool IsPublicClass = false;
  std::string Namespace, StrongClassName;
  TFileName ClassFileName, TypeAssemblyFileName;
  TFolderName WorkingDirectory;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override;

 private:
  bool AddClass(TCommandLine& builder);
  std::vector<std::string> Inputs();  // without blank lines
};

}  // namespace Brantex
