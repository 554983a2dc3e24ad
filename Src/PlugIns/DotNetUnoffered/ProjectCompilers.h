#pragma once
#include "PlugIns/DotNetTools/Compilers/MwCommandLineCompilers.h"
#include "PlugIns/DotNetTools/Compilers/ProjectCompiler.h"
#include "PlugIns/DotNetUnoffered/CommandLineCompilers.h"

namespace Brantex {

// VB.NET projects of Visual Studio 2002 and 2003.
class TMwVBProjCompilerAction : public TProjectCompiler<TMwCustomVBDotNetCompilerAction> {
 public:
  CORVANE_CLASS(TMwVBProjCompilerAction)
  TMwVBProjCompilerAction();
  std::string GetProjectFilter() const override;
  std::string GetCompilerTypeInProjectFile(const std::string& projectFile) const override;
  bool IsCompactFramework() override;

 protected:
  void LoadSettingsFromProjFile(const TXmlNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXmlNode& config) override;
  bool LoadCompilerOtherSettings(const TXmlNode& project) override;
  bool DetectNameSpace(const std::string& sourceFile, std::string& name) override;
  void AddSwitches(TCommandLine& builder) override;
};

// J# projects of Visual Studio 2002 and 2003.
class TMwJSProjCompilerAction : public TProjectCompiler<TMwCustomJSharpCompilerAction> {
 public:
  CORVANE_CLASS(TMwJSProjCompilerAction)
  TMwJSProjCompilerAction();
  std::string GetProjectFilter() const override;
  std::string GetCompilerTypeInProjectFile(const std::string&) const override { return "VISUALJSHARP"; }

  std::string AdditionalOptions, ProjectRootNamespace;  // from the project

 protected:
  bool GenerateResponseFile(const std::string& projectDir, TStrings& lines) override;
  void LoadSettingsFromProjFile(const TXmlNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXmlNode& config) override;
  bool DetectNameSpace(const std::string& sourceFile, std::string& name) override;
};

// Projects of C#Builder.
class TMwBorlandCSBuilderProjCompilerAction : public TProjectCompiler<TMwCustomCSharpCompilerAction> {
 public:
  CORVANE_CLASS(TMwBorlandCSBuilderProjCompilerAction)
  TMwBorlandCSBuilderProjCompilerAction();
  std::string GetProjectFilter() const override;
  std::string GetCompilerTypeInProjectFile(const std::string&) const override { return {}; }

 protected:
  void LoadSettingsFromProjFile(const TXmlNode&) override {}
  void LoadConfigCompilerOptionsFromProjFile(const TXmlNode& set) override;
  bool DetectNameSpace(const std::string& sourceFile, std::string& name) override;
};

}  // namespace Brantex
