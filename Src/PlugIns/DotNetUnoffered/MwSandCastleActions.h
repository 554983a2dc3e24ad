#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

// Where the tools of the documentation kit are; unless it is told, where its installation puts them.
class TMwSandCastleOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwSandCastleOptions)
  TMwSandCastleOptions() : TMwOptionsObject({.Name = "SandCastle", .Key = "SandCastle", .Category = ".Net Tools"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string BuildAssemblerPath, MRefBuilderPath, XslTransformPath;
};

// Base of the actions that run one of these tools.
class TMwSandCastleAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwSandCastleAction)
  explicit TMwSandCastleAction(std::string TMwSandCastleOptions::*program) : FProgram(program) {}

 protected:
  virtual const TFileName& WorkingFile() const = 0;  // the tool runs in its folder
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool AddFiles(TCommandLine& builder, const char* name, const char* caption, const TStrings& files);

 private:
  std::string TMwSandCastleOptions::*FProgram;
};

// Writes what assemblies hold to a reflection file.
class TMwSandCastleMRefBuilderAction : public TMwSandCastleAction {
 public:
  CORVANE_CLASS(TMwSandCastleMRefBuilderAction)
  TMwSandCastleMRefBuilderAction() : TMwSandCastleAction(&TMwSandCastleOptions::MRefBuilderPath) {}
  std::string GetFormattedDescription() override;
  bool Validate(TMwActionValidationError& error) override;

  bool UseInputFileSet = false, UseDependencyFileSet = false, IncludeInternal = false, IncludeNamespace = true;
  TFileSetName InputFileSetName, DependencyFileSetName;
  std::shared_ptr<TStrings> Assemblies = New<TStrings>(), DependencyAssemblies = New<TStrings>();
  TFileName OutputFile;

 protected:
  const TFileName& WorkingFile() const override { return OutputFile; }
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  void AddFileSet(TCommandLine& builder, const char* name, const std::string& fileSet);
};

// Assembles the topics that a manifest lists.
class TMwSandCastleBuildAssemblerAction : public TMwSandCastleAction {
 public:
  CORVANE_CLASS(TMwSandCastleBuildAssemblerAction)
  TMwSandCastleBuildAssemblerAction() : TMwSandCastleAction(&TMwSandCastleOptions::BuildAssemblerPath) {}
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ManifestFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  TFileName ManifestFile, ConfigFile;

 protected:
  const TFileName& WorkingFile() const override { return ConfigFile; }
  bool GetCommandLine(TCommandLine& builder) override;
};

// Transforms an XML file, by one stylesheet after the other.
class TMwSandCastleXslTransformAction : public TMwSandCastleAction {
 public:
  CORVANE_CLASS(TMwSandCastleXslTransformAction)
  TMwSandCastleXslTransformAction() : TMwSandCastleAction(&TMwSandCastleOptions::XslTransformPath) {}
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + InputFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  std::shared_ptr<TStrings> Arguments = New<TStrings>(), TransformFiles = New<TStrings>();
  TFileName InputFile, OutputFile;

 protected:
  const TFileName& WorkingFile() const override { return InputFile; }
  bool GetCommandLine(TCommandLine& builder) override;
};

}  // namespace Brantex
