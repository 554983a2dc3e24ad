#pragma once
#include "PlugIns/DotNetTools/Compilers/MwCommandLineCompilers.h"
#include "PlugIns/DotNetTools/Compilers/ProjectCompiler.h"

namespace Brantex {

// C# projects of Visual Studio 2002 and 2003.
class TMwCSProjCompilerAction : public TProjectCompiler<TMwCustomCSharpCompilerAction> {
 public:
  CORVANE_CLASS(TMwCSProjCompilerAction)
  TMwCSProjCompilerAction();
  std::string GetProjectFilter() const override;
  std::string GetCompilerTypeInProjectFile(const std::string& projectFile) const override;
  bool IsCompactFramework() override;

 protected:
  void LoadSettingsFromProjFile(const TXmlNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXmlNode& config) override;
  bool DetectNameSpace(const std::string& sourceFile, std::string& name) override;
  void AddSwitches(TCommandLine& builder) override;
};

}  // namespace Brantex
