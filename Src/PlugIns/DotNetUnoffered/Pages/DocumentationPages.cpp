#include "Core/Utils/Path.h"
#include "Forms/UIFunctions.h"
#include "PlugIns/DotNetTools/Pages/ToolPage.h"
#include "PlugIns/DotNetUnoffered/MwNDocAction.h"

namespace Brantex {
namespace {

// ---- NDoc ------------------------------------------------------------------------------------------------------------------------------

struct TDocumenterKind {
  const char* Caption;
  TDocumenter Documenter;
  std::shared_ptr<TStrings> TMwNDocAction::*Properties;
  bool Is12, Is13;  // whether the version has it
};
constexpr TDocumenterKind kDocumenters[] = {
    {"HTML Help 2", TDocumenter::docHtmlHelp2, &TMwNDocAction::HtmlHelp2Props, true, false},
    {"JavaDoc", TDocumenter::docJavaDoc, &TMwNDocAction::JavaDocProps, true, true},
    {"LaTeX", TDocumenter::docLaTeX, &TMwNDocAction::LaTeXProps, true, true},
    {"LinearHtml", TDocumenter::docLinearHtml, &TMwNDocAction::LinearHtmlProps, true, true},
    {"MSDN", TDocumenter::docMSDN, &TMwNDocAction::MSDNProps, true, true},
    {"MSDN 2003", TDocumenter::docMSDN2003, &TMwNDocAction::MSDN2003Props, false, true},
    {"XML", TDocumenter::docXML, &TMwNDocAction::XMLProps, true, true},
    {"VS.NET 2003", TDocumenter::docVSDotNet2003, &TMwNDocAction::VSDotNet2003Props, false, true},
};
constexpr const char* kUnspecified = "<unspecified>";

// The table shows the properties of the chosen documenter; each has its own.
class TNDocDocumenterFrame : public TToolPage<> {
 public:
  TNDocDocumenterFrame() : TToolPage("Documenter") {
    DropDown("cbDocumenter", "Documenter", "");
    Heading("Documenter properties (these have no effect if using an NDoc project file)");
    Table("veProperties", "");
  }
  void ReadActionData(TMwAction& action) override {
    auto& ndoc = dynamic_cast<TMwNDocAction&>(action);
    FShown = nullptr;
    for (size_t i = 0; i < std::size(kDocumenters); ++i) {
      FRows[i].clear();
      for (const std::string& line : (ndoc.*kDocumenters[i].Properties)->Lines()) {
        const size_t equals = std::min(line.find('='), line.size());
        FRows[i].push_back({line.substr(0, equals), line.substr(std::min(equals + 1, line.size()))});
      }
    }
    FReadRows = FRows;
    const auto kind = std::ranges::find(kDocumenters, ndoc.Documenter, &TDocumenterKind::Documenter);
    TControl& documenters = Find("cbDocumenter");
    documenters.Value = kind == std::end(kDocumenters) ? kUnspecified : kind->Caption;
    documenters.SetUnchanged();
    NDocVersionChanged(ndoc.NDocVersion);
    TToolPage::ReadActionData(action);
  }
  void WriteActionData(TMwAction& action) override {
    KeepShown();
    auto& ndoc = dynamic_cast<TMwNDocAction&>(action);
    for (size_t i = 0; i < std::size(kDocumenters); ++i) {
      if (FRows[i] == FReadRows[i]) continue;
      std::vector<std::string>& lines = (ndoc.*kDocumenters[i].Properties)->Lines();
      lines.clear();
      for (const auto& row : FRows[i]) {
        if (!Text::IsBlank(row[0])) lines.push_back(row[0] + "=" + row[1]);
      }
    }
    FReadRows = FRows;
    TControl& documenters = Find("cbDocumenter");
    if (documenters.IsChanged()) ndoc.Documenter = Chosen() ? Chosen()->Documenter : TDocumenter::docDefault;
    documenters.SetUnchanged();
  }
  // A documenter that the version lacks is no longer chosen.
  void NDocVersionChanged(TNDocVersion version) {
    TControl& documenters = Find("cbDocumenter");
    const std::string chosen = documenters.Text();
    documenters.Items.clear();
    for (const TDocumenterKind& kind : kDocumenters) {
      if (version == TNDocVersion::NDoc12 ? kind.Is12 : kind.Is13) documenters.Items.push_back(kind.Caption);
    }
    documenters.Items.push_back(kUnspecified);
    documenters.Value = std::ranges::find(documenters.Items, chosen) == documenters.Items.end() ? kUnspecified : chosen;
    ShowChosen();
  }

 protected:
  void Rules(const TControl* changed) override {
    TToolPage::Rules(changed);
    if (changed == &Find("cbDocumenter")) ShowChosen();
  }

 private:
  const TDocumenterKind* Chosen() {
    const auto kind = std::ranges::find_if(kDocumenters, [&](const auto& k) { return Find("cbDocumenter").Text() == k.Caption; });
    return kind == std::end(kDocumenters) ? nullptr : kind;
  }
  void KeepShown() {
    if (FShown) FRows[size_t(FShown - kDocumenters)] = Find("veProperties").Rows;
  }
  void ShowChosen() {
    KeepShown();
    FShown = Chosen();
    TControl& grid = Find("veProperties");
    grid.Rows = FShown ? FRows[size_t(FShown - kDocumenters)] : TRows();
    grid.Selected.clear();
    grid.Enabled = FShown != nullptr;
  }

  std::array<TRows, std::size(kDocumenters)> FRows, FReadRows;
  const TDocumenterKind* FShown = nullptr;
};

class TNDocEditAssemblyForm : public TForm {
 public:
  explicit TNDocEditAssemblyForm(const std::vector<std::string>& assembly) : TForm("Add Assembly Filename and  XML Documentaion Filename") {
    Edit("edtAssembly", "Assembly filename:", "").File("Select File", "Assemblies (*.dll, *.exe)|*.dll;*.exe").Value = assembly[0];
    Edit("edtDocumentation", "XML doc filename:", "").File("Select File", "/doc Output files (*.xml)|*.xml|All Files|*.*").Value =
        assembly[1];
  }
  void Browse(TControl& control, const TBrowse& way) override {
    TForm::Browse(control, way);
    const std::string documentation = std::filesystem::path(Expand(Find("edtAssembly").Text())).replace_extension(".xml").string();
    if (Find("edtDocumentation").Text().empty() && TPathUtils::FileExists(documentation)) Change(Find("edtDocumentation"), documentation);
  }
  TProblem Validate() override {
    return Find("edtAssembly").Text().empty() ? TProblem{"An assembly is needed.", &Find("edtAssembly")} : TProblem{};
  }
  std::vector<std::string> Assembly() { return {Find("edtAssembly").Text(), Find("edtDocumentation").Text()}; }
};

class TNDOCFrame : public TPropertyPage {
 public:
  TNDOCFrame() : TPropertyPage("NDoc Options") {
    DropDown("cbVersion", "NDoc version", "NDocVersion").WithItems({"1.2", "1.3"});
    Heading("NDoc modes");
    Radio("rbProject", "Use NDoc project file", "NDocMode=ndocUseProjectFile");
    Edit("edtProject", "", "ProjectFile").File("Select File", "NDoc Project Files (*.ndoc)|*.ndoc");
    Radio("rbAssemblies", "Specify assemblies", "NDocMode=ndocAssemblies");
    Grid("grdAssemblies", "Assemblies", {{"Assembly", {}, false, false, true}, {"Documentation", {}, false, false, true}});
    Button("btnAdd", "Add");
    Button("btnEdit", "Edit").Beside();
    Button("btnRemove", "Remove").Beside();
    Radio("rbSearch", "Search for assemblies (specify a starting directory)", "NDocMode=ndocFindAssemblies");
    Edit("edtFolder", "", "FindDirectory").Folder("Select the base directory");
    Edit("edtDepth", "Maximum depth", "MaximumDepth");
    Heading("Options");
    Check("chkVerbose", "Verbose output", "Verbose");
    Edit("edtSummaries", "Namespace summaries file:", "NamespaceSummFile").File("Select File", "Text Files (*.txt)|*.txt|All Files|*.*");
  }
  void Press(TControl& button) override {
    TControl& assemblies = Find("grdAssemblies");
    TRows rows = assemblies.Rows;
    const bool isNew = button.Name == "btnAdd";
    const size_t row = isNew || assemblies.Selected.empty() ? rows.size() : size_t(assemblies.Selected[0]);
    if (button.Name == "btnRemove") {
      if (Host().Ask(PageName(), "Are you sure you want to delete the selected assembly reference?", {"OK", "Cancel"}) == 0)
        DeleteSelected(assemblies);
      return;
    }
    TNDocEditAssemblyForm form(isNew ? std::vector<std::string>{"", ""} : rows[row]);
    form.SetOpener(this);
    if (!Host().ShowForm(form) || !form.Validate().Text.empty()) return;
    if (isNew) rows.emplace_back();
    rows[row] = form.Assembly();
    ChangeRows(assemblies, rows);
  }
  void Open(TControl&) override { Press(Find("btnEdit")); }

 protected:
  void Rules(const TControl* changed) override {
    const bool isProject = Find("rbProject").On(), hasList = Find("rbAssemblies").On(), searches = Find("rbSearch").On();
    Find("edtProject").Enabled = isProject;
    for (const char* name : {"chkVerbose", "edtSummaries"}) Find(name).Enabled = !isProject;
    for (const char* name : {"grdAssemblies", "btnAdd"}) Find(name).Enabled = hasList;
    for (const char* name : {"btnEdit", "btnRemove"}) Find(name).Enabled = hasList && !Find("grdAssemblies").Selected.empty();
    for (const char* name : {"edtFolder", "edtDepth"}) Find(name).Enabled = searches;
    TControl& version = Find("cbVersion");
    if (changed != &version) return;
    if (auto documenter = Other<TNDocDocumenterFrame>()) documenter->NDocVersionChanged(TNDocVersion(version.Index()));
  }
};

class TNDocOptionsFrame : public TOptionPage {
 public:
  TNDocOptionsFrame() : TOptionPage("NDoc") {
    const char* console = "NDoc Console (NDocConsole.exe)|ndocconsole.exe";
    Heading("NDoc location");
    Edit("edtNDoc12", "NDoc 1.2", "NDocLocation").File("Select File", console);
    Edit("edtNDoc13", "NDoc 1.3", "NDoc13Location").File("Select File", console);
    DropDown("cbDefault", "Default NDoc version", "DefaultVersion").WithItems({"NDoc 1.2", "NDoc 1.3"});
  }
};

// ---- SandCastle ------------------------------------------------------------------------------------------------------------------------

constexpr const char* kDocumentedAssemblies = ".Net Assemblies (*.dll, *.exe)|*.dll;*.exe|All Files (*.*)|*.*";

// Assemblies from a list or a file set.
class TAssembliesFrame : public TToolPage<> {
 public:
  void Press(TControl&) override { AddNewFiles(*this, Find("edtFile"), Find("memFiles")); }

 protected:
  using TToolPage::TToolPage;
  void AddSource(const char* heading, const char* specify, const std::string& useFileSet, std::string_view files,
                 std::string_view fileSet) {
    Heading(heading);
    Radio("rbFiles", specify, useFileSet + "=False");
    Edit("edtFile", "", "").AddedBy("btnAddFile").File("Select File", kDocumentedAssemblies);
    Button("btnAddFile", "Add").Beside();
    Memo("memFiles", "", files);
    Radio("rbFileSet", "Use FileSet", useFileSet + "=True");
    DropDown("cbFileSet", "", fileSet).ProjectObjects("FileSetObject");
  }
  void Rules(const TControl* changed) override {
    TToolPage::Rules(changed);
    for (const char* name : {"edtFile", "btnAddFile", "memFiles"}) Find(name).Enabled = Find("rbFiles").On();
    Find("cbFileSet").Enabled = Find("rbFileSet").On();
  }
};

class TSandCastleMRefBuilderFrame : public TAssembliesFrame {
 public:
  TSandCastleMRefBuilderFrame() : TAssembliesFrame("Input && Output") {
    AddSource("Input assemblies", "Specify assemblies", "UseInputFileSet", "Assemblies", "InputFileSetName");
    Heading("Output");
    Edit("edtOutput", "Output file", "OutputFile").SaveFile("Select File", "All Files (*.*)|*.*");
  }
};

class TSandCastleMRefBuilderOptionsFrame : public TAssembliesFrame {
 public:
  TSandCastleMRefBuilderOptionsFrame() : TAssembliesFrame("Options") {
    AddSource("Dependency assemblies", "Specify dependency assemblies", "UseDependencyFileSet", "DependencyAssemblies",
              "DependencyFileSetName");
    Heading("Output content");
    Check("chkInternal", "Include internal APIs in output", "IncludeInternal");
    Check("chkNamespaces", "Include namespaces in output", "IncludeNamespace");
  }
};

class TSandCastleBuildAssemblerFrame : public TPropertyPage {
 public:
  TSandCastleBuildAssemblerFrame() : TPropertyPage("BuildAssembler Options") {
    Edit("edtManifest", "Manifest location", "ManifestFile").File("Select File", "XML Manifest (*.xml)|*.xml|All Files (*.*)|*.*");
    Edit("edtConfig", "Configuration file location", "ConfigFile")
        .File("Select File", "Configuration File (*.config)|*.config|All Files (*.*)|*.*");
    Note("", "Note: The working directory will be set to the directory that contains the configuration file.");
  }
};

class TSandCastleXslTransformFrame : public TPropertyPage {
 public:
  TSandCastleXslTransformFrame() : TPropertyPage("XslTransform Options") {
    const char* documents = "Xml Files (*.xml)|*.xml|All Files (*.*)|*.*";
    Heading("File locations");
    Edit("edtInput", "Input file", "InputFile").File("Select File", documents);
    Edit("edtOutput", "Output file", "OutputFile").SaveFile("Select File", documents);
    Heading("Transform files");
    Edit("edtTransform", "", "").AddedBy("btnAddTransform").File("Select File", "Xsl Files (*.xsl)|*.xsl|All Files (*.*)|*.*");
    Button("btnAddTransform", "Add").Beside();
    Memo("memTransforms", "", "TransformFiles");
  }
  void Press(TControl&) override { AddNewFiles(*this, Find("edtTransform"), Find("memTransforms")); }
};

class TSandCastleXslTransformArgumentsFrame : public TToolPage<> {
 public:
  TSandCastleXslTransformArgumentsFrame() : TToolPage("Arguments") { Table("veArguments", "Arguments", "Name", "Value"); }
};

class TSandCastleOptionsFrame : public TOptionPage {
 public:
  TSandCastleOptionsFrame() : TOptionPage("SandCastle Options") {
    Heading("SandCastle location");
    AddTool("MRefBuilder");
    AddTool("BuildAssembler");
    AddTool("XslTransform");
  }

 private:
  void AddTool(const std::string& tool) {
    Edit("edt" + tool, tool + " location", "SandCastle" + tool + "Path").File("Select File", tool + ".exe|" + tool + ".exe|All Files|*.*");
  }
};

const TPageClasses kDocumentationPages = {Page<TNDOCFrame>(),
                                          Page<TNDocDocumenterFrame>(),
                                          OptionPage<TNDocOptionsFrame>("NDoc"),
                                          Page<TSandCastleMRefBuilderFrame>(),
                                          Page<TSandCastleMRefBuilderOptionsFrame>(),
                                          Page<TSandCastleBuildAssemblerFrame>(),
                                          Page<TSandCastleXslTransformFrame>(),
                                          Page<TSandCastleXslTransformArgumentsFrame>(),
                                          OptionPage<TSandCastleOptionsFrame>("SandCastle")};

}  // namespace
}  // namespace Brantex
