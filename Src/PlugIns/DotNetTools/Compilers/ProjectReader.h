#pragma once
#include "PlugIns/DotNetTools/Compilers/MwDotNetManagedCompilerAction.h"
#include "Platform/Xml.h"

namespace Brantex {

enum class TDotNetVSVersion { vs2002, vs2003, vsInvalid };

// What the languages do in their own way when a project file of theirs is read. Implemented by the actions that build such projects.
class IProjectLanguage {
 public:
  virtual ~IProjectLanguage() = default;
  virtual std::string GetProjectFilter() const = 0;                                            // of a dialog that asks for a file
  virtual std::string GetCompilerTypeInProjectFile(const std::string& projectFile) const = 0;  // the element that holds all; empty: none
  virtual void LoadSettingsFromProjFile(const TXmlNode& settings) = 0;
  virtual void LoadConfigCompilerOptionsFromProjFile(const TXmlNode& config) = 0;
  virtual bool LoadCompilerOtherSettings(const TXmlNode& project) { return true; }
  virtual bool DetectNameSpace(const std::string& sourceFile, std::string& name) = 0;  // "Namespace.Class" of a form
};

// Reads a project file from before MSBuild, of Visual Studio 2002 and 2003 or of C#Builder, into the options of a compiler. References are
// looked for and resources are compiled on the way, with the tools of the SDK. What is wrong is logged as an error of the action and ends
// the reading.
class TProjectReader {
 public:
  TProjectReader(TMwManagedCompilerAction& action, IProjectLanguage& language, const std::string& projectFile);
  bool LoadProjectFile();
  // The configurations that a project has; false when it can't be read.
  static bool LoadConfigListFromProject(const IProjectLanguage& language, const std::string& projectFile, TStrings& list);
  std::string UnMangleConfigName(const std::string& configName) const;  // the folder of a configuration below "obj"

 private:
  // The formats.
  bool LoadVisualStudioProjectFile();
  bool LoadBorlandProjectFile();
  bool CheckVersion(const TXmlNode& root);
  bool LoadConfiguration(const TXmlNode& settings);
  void SetOutputFile(const std::string& folder);
  bool CopyConfigFiles();
  bool ProcessBorlandFile(const TXmlNode& file);

  // References.
  bool ResolveReference(const TXmlNode& reference);
  bool ResolveProjectReference(const TXmlNode& reference);
  void ResolveAssemblyReference(std::string name, const TXmlNode& reference, const std::string& hintPath);
  bool ResolveComReference(const TXmlNode& reference);
  std::string ResolveProjReferenceEvent(const std::string& name);
  std::string FindHint(const std::string& hintPath) const;
  std::string FindInFramework(const std::string& name) const;
  std::string GetPrimaryInterop(const TXmlNode& reference) const;
  bool GenerateInterop(const TXmlNode& reference);
  bool GenerateAxInterop(const TXmlNode& reference);
  std::string FindTypeLibrary(const TXmlNode& reference, const std::string& name, bool isHexadecimal);
  void AddReference(const std::string& path);

  // Resources.
  bool FindResgen();
  bool ProcessEmbeddedResource(const TXmlNode& file);
  bool ProcessResx(const std::string& resx, const std::string& place);
  bool ProcessFormResx(const std::string& resx, const std::string& dependentUpon);
  bool CompileResx(const std::string& resx, const std::string& name);
  bool ProcessLicx(const std::string& licx);

  void AddItem(TProjectItem::TKind kind, const std::string& file) { FAction.Items.push_back({kind, file}); }
  std::string Whole(const std::string& path) const;  // a path in the project
  bool Fail(const std::string& error);

  TMwManagedCompilerAction& FAction;
  IProjectLanguage& FLanguage;
  const std::string FFile, FFolder;
  std::string FConfiguration, FOutputFolder, FObjectFolder, FAssemblyFile, FKeyFile, FPlatform, FCompactFolder, FResgen;
  TDotNetVSVersion FVersion = TDotNetVSVersion::vsInvalid;
};

}  // namespace Brantex
