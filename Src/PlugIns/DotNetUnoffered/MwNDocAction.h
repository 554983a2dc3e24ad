#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

enum class TNDocMode { ndocUseProjectFile, ndocAssemblies, ndocFindAssemblies };
CORVANE_ENUM(TNDocMode, "ndocUseProjectFile", "ndocAssemblies", "ndocFindAssemblies")
enum class TNDocVersion { NDoc12, NDoc13 };
CORVANE_ENUM(TNDocVersion, "NDoc12", "NDoc13")
enum class TDocumenter { docDefault, docHtmlHelp2, docJavaDoc, docLaTeX, docLinearHtml, docMSDN, docMSDN2003, docXML, docVSDotNet2003 };
CORVANE_ENUM(TDocumenter, "docDefault", "docHtmlHelp2", "docJavaDoc", "docLaTeX", "docLinearHtml", "docMSDN", "docMSDN2003", "docXML",
             "docVSDotNet2003")

class TMwNDocOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwNDocOptions)
  TMwNDocOptions() : TMwOptionsObject({.Name = "NDoc", .Key = "NDoc", .Category = "Help Compilers"}) {}

  std::string NDocLocation, NDoc13Location;  // of versions 1.2 and 1.3
  int DefaultVersion = 0;                    // a TNDocVersion; only shown
};

// Makes the documentation of assemblies with the NDoc console. The lists have a line for each property that a documenter knows; those with
// a value are passed.
class TMwNDocAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwNDocAction)
  TMwNDocAction() { RedirectStdErr = true; }
  void Init() override;
  void Loaded() override;
  std::string GetFormattedDescription() override;
  bool Validate(TMwActionValidationError& error) override;

  TNDocMode NDocMode = TNDocMode::ndocUseProjectFile;
  std::shared_ptr<TStrings> HtmlHelp2Props = New<TStrings>(), JavaDocProps = New<TStrings>(), VSDotNet2003Props = New<TStrings>(),
                            LaTeXProps = New<TStrings>(), LinearHtmlProps = New<TStrings>(), MSDNProps = New<TStrings>(),
                            MSDN2003Props = New<TStrings>(), XMLProps = New<TStrings>();
  TDocumenter Documenter = TDocumenter::docDefault;
  TFileName ProjectFile, NamespaceSummFile;
  TFolderName FindDirectory;
  std::string MaximumDepth;
  bool Verbose = false;
  std::shared_ptr<TStrings> Assemblies = New<TStrings>();  // lines ASSEMBLY=DOCUMENTATION
  TNDocVersion NDocVersion = TNDocVersion::NDoc12;

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  void AddPropertyNames();
  bool AddAssemblies(TCommandLine& builder);
  bool AddFolder(TCommandLine& builder);
  void AddDocumenter(TCommandLine& builder);
  bool AddDocumenterProperties(TCommandLine& builder);
};

}  // namespace Brantex
