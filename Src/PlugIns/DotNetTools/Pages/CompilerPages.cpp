#include "Core/Utils/Conversions.h"
#include "PlugIns/DotNetTools/Compilers/MwProjectCompilers.h"
#include "PlugIns/DotNetTools/Pages/ToolPage.h"
#include "PlugIns/DotNetFrameWork/Pages/VersionPage.h"

namespace Brantex {
namespace {

constexpr const char *kAllFiles = "All Files (*.*)|*.*", *kResourceFiles = "Resource Files (*.res)|*.res|All Files (*.*)|*.*";

TPathEdit Files(const char* caption, const char* title, char separator = ',', const char* mask = "*.*") {
  return {.Caption = caption, .Title = title, .FileFilter = mask, .Separator = separator, .Options = TMwPathEditOptions::poSelectFile};
}

// ---- Dialogs ---------------------------------------------------------------------------------------------------------------------------

class TCodePageForm : public TForm {
 public:
  TCodePageForm() : TForm("Choose a Code page"), FList((Heading("Available code pages"), List("lstCodePages", "", ""))) {
    for (int codePage = 1; codePage < 65536; ++codePage) {
      const std::string name = TUnicodeUtils::CodePageToString(codePage);
      if (name != "unknown") FList.Rows.push_back({std::to_string(codePage) + " - " + name});
    }
  }
  TProblem Validate() override { return FList.Selected.empty() ? TProblem{"Please select a code page.", &FList} : TProblem{}; }
  std::string CodePage() const { return Text::Split(FList.Rows[size_t(FList.Selected[0])][0], ' ')[0]; }

 private:
  TControl& FList;
};

bool ChooseCodePage(IPageHost& host, std::string& codePage) {
  TCodePageForm form;
  if (!host.ShowForm(form) || !form.Validate().Text.empty()) return false;
  codePage = form.CodePage();
  return true;
}

// Files and the names by which the program finds them, in one text: "a.resources,b.resources=Name".
class TDotNetResourceListEditForm : public TForm {
 public:
  explicit TDotNetResourceListEditForm(const std::string& list)
      : TForm("Resource Files"), FGrid(Grid("grdResources", "", {{"Resource File"}, {"Identifier (optional)"}})) {
    RowButtons();
    for (const std::string& item : Text::Split(list, ',')) {
      const size_t equals = std::min(item.find('='), item.size());
      if (!item.empty()) FGrid.Rows.push_back({item.substr(0, equals), item.substr(std::min(equals + 1, item.size()))});
    }
    Edit("edtFile", "Chosen file", "")
        .File("Select File", std::string("Resource Files (*.resource)|*.resource|Resources Files (*.resources)|*.resources|") + kAllFiles);
    Rules(nullptr);
  }
  // The file goes into the chosen row, or into a new one.
  void Browse(TControl& control, const TBrowse& way) override {
    TForm::Browse(control, way);
    if (control.Text().empty()) return;
    if (FGrid.Selected.empty()) Press(Find("btnAdd"));
    TRows rows = FGrid.Rows;
    rows[size_t(FGrid.Selected[0])][0] = control.Text();
    control.Value = "";
    ChangeRows(FGrid, rows);
  }
  std::string Resources() const {
    std::vector<std::string> items;
    for (const auto& row : FGrid.Rows) {
      if (!row[0].empty()) items.push_back(row[0] + (row[1].empty() ? "" : "=" + row[1]));
    }
    return Text::Join(items, ",");
  }

 protected:
  void Rules(const TControl*) override { Find("btnAdd").Enabled = FGrid.Rows.empty() || !FGrid.Rows.back()[0].empty(); }

 private:
  TControl& FGrid;
};

bool EditResourceList(IPageHost& host, std::string& list) {
  TDotNetResourceListEditForm form(list);
  if (!host.ShowForm(form)) return false;
  list = form.Resources();
  return true;
}

// ---- What the pages of the three languages share ---------------------------------------------------------------------------------------

class TCompilerMainFrame : public TToolPage<TDotNetToolBaseFrame> {
 protected:
  TCompilerMainFrame(const TPathEdit& files, const char* outputFilter)
      : TToolPage("Files && Directories"), FFiles(files), FOutputFilter(outputFilter) {
    Heading("Files");
    Edit("edtProjectDir", "Project directory:", "ProjectDir").Folder("Select the working folder");
    PathList("edtFiles", "Files to compile:", "Files", FFiles);
  }
  void AddOutput() {
    Edit("edtOutputFile", "Output file:", "OutputFile").SaveFile("Select File", FOutputFilter);
    DropDown("cbTarget", "Target type:", "Target").WithItems({"Executable", "Library", "Module", "Windows Executable"});
    Heading("Recursive search");
    Edit("edtRecurseDir", "Sub-directory:", "RecurseDir").Folder("Select Directory");
    Edit("edtRecurseFiles", "Files:", "RecurseFiles");
    AddVersion();
  }

 private:
  const TPathEdit FFiles;
  const char* FOutputFilter;
};

class TCompilerFrame : public TToolPage<> {
 protected:
  using TToolPage::TToolPage;
  void AddDebugOptions() { DropDown("cbDebug", "Debug information:", "Debug").WithItems({"Debug Off", "Full Debug", "Debug PDB Only"}); }
  void AddWarnings(bool hasLevel) {
    Heading("Warnings");
    Edit("edtSupressWarnings", "Warnings to suppress:", "SupressWarnings");
    if (hasLevel) {
      DropDown("cbWarningLevel", "Warning level:", "WarningLevel")
          .WithItems({"0 - Turns off emission of all warning messages.", "1 - Displays only severe warnings.",
                      "2 - Displays level 1 warnings plus less severe ones.", "3 - Displays level 2 warnings plus still less severe ones.",
                      "4 - Displays all level 3 warnings plus informational warnings."});
    }
    Check("chkWarnAsError", "Promote warnings to errors", "WarnAsError");
  }
  void AddModules() { PathList("edtModules", "Modules:", "Modules", Files("Modules to be part of the assembly", "Add Modules")); }
  void AddReferences() {
    PathList("edtLibLocations", "Assembly locations:", "LibLocations",
             {.Caption = "Location of Assemblies", .Title = "Add Assembly Locations", .Separator = ','});
    PathList("edtReferences", "References:", "References", Files("Import metadata from files that contain assemblies", "Add References"));
  }
  void AddSymbols() {
    Check("chkOptimize", "Optimize", "Optimize");
    TPathEdit symbols = Files("Define Preprocessor Symbols", "Preprocessor Symbols", ';');
    symbols.NoBrowseButton = true;
    PathList("edtDefines", "Preprocessor symbols:", "Defines", symbols);
    Edit("edtBaseAddress", "Base address:", "BaseAddress");
  }
  void AddCodePage() {
    EditWith("edtCodePage", "Code page:", "CodePage", ChooseCodePage);
    FCodePage = &Note("lblCodePage", "");
  }
  void AddOutputOptions() {
    Check("chkNoLogo", "Suppress compiler banner information", "NoLogo");
    Check("chkOutputInUTF8", "Display compiler output using UTF-8 encoding", "OutputInUTF8");
  }
  void AddResources() {
    EditWith("edtLinkResources", "Linked resources:", "LinkResources", EditResourceList);
    EditWith("edtResources", "Embedded resources:", "Resources", EditResourceList);
  }
  void Rules(const TControl* changed) override {
    TToolPage::Rules(changed);
    if (!FCodePage) return;
    const std::string text = Find("edtCodePage").Text();
    FCodePage->Caption = text.empty() ? "" : TUnicodeUtils::CodePageToString(int(TryStrToInt(text).value_or(0)));
  }

 private:
  TControl* FCodePage = nullptr;
};

// ---- C# --------------------------------------------------------------------------------------------------------------------------------

class TCSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TCSharpCompilerMainFrame()
      : TCompilerMainFrame({.Caption = "Files to compile", .Title = "Files", .Separator = ';'},
                           "Text Files (*.txt)|*.txt|All Files (*.*)|*.*") {
    Edit("edtDocFile", "Documentation file:", "DocFile").SaveFile("Select File", std::string("XML Files (*.xml)|*.xml|") + kAllFiles);
    AddOutput();
  }
};

class TCSharpCompilerDebuggingFrame : public TCompilerFrame {
 public:
  TCSharpCompilerDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    Check("chkChecked", "Check integer arithmetic at run time", "Checked");
    Check("chkFullPaths", "Specify the absolute path to the file in compiler output", "FullPaths");
    AddWarnings(true);
  }
};

class TCSharpCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TCSharpCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    Check("chkNoSTDLib", "Do not import standard library (mscorlib.dll)", "NoSTDLib");
    AddModules();
    AddReferences();
  }
};

class TCSharpCompilerOptionsFrame : public TCompilerFrame {
 public:
  TCSharpCompilerOptionsFrame() : TCompilerFrame("Options") {
    DropDown("cbFileAlign", "File alignment:", "FileAlign").WithItems({"Default", "512", "1024", "2048", "4096", "8192"});
    AddSymbols();
    AddCodePage();
    Edit("edtMainClass", "Main method:", "MainClass");
    Check("chkIncremental", "Enable incremental compilation", "Incremental");
    Check("chkNoConfig", "Do not compile with the csc.rsp file (/noconfig)", "NoConfig");
    Check("chkCompileUnsafe", "Enable unsafe mode", "CompileUnsafe");
    AddOutputOptions();
  }
};

class TCSharpCompilerResourcesFrame : public TCompilerFrame {
 public:
  TCSharpCompilerResourcesFrame() : TCompilerFrame("Resources") {
    AddResources();
    PathList("edtIcon", "Icons:", "Icon", Files("Insert ico file into output file", "Add Icons", ',', "*.ico"));
    PathList("edtWin32Resources", "Win32 resources:", "Win32Resources",
             Files("Insert Resource Files into output file", "Resource Files", ',', "*.res"));
  }
};

// ---- VB.NET ----------------------------------------------------------------------------------------------------------------------------

class TVBDOTNETCompilerMainFrame : public TCompilerMainFrame {
 public:
  TVBDOTNETCompilerMainFrame() : TCompilerMainFrame(Files("Files to compile", "Files", ';'), kAllFiles) {
    Check("chkTargetCF", "Target the .NET Compact Framework", "TargetCF");
    AddOutput();
  }
};

class TVBDotNetCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    AddModules();
    AddReferences();
    TPathEdit namespaces = Files("Edit Namespaces Import", "Namespaces");
    namespaces.NoBrowseButton = true;
    PathList("edtImports", "Imports:", "Imports", namespaces);
    Heading("Strong name");
    Edit("edtKeyContainer", "Key container:", "KeyContainer").File("Select File", kAllFiles);
    Edit("edtKeyFile", "Key file:", "KeyFile").File("Select File", kAllFiles);
    Check("chkDelaySign", "Partially sign the assembly (/delaysign)", "DelaySign");
  }
};

class TVBDotNetDebuggingFrame : public TCompilerFrame {
 public:
  TVBDotNetDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    Check("chkQuiet", "Prevent compiler from displaying code for syntax-related errors and warnings", "Quiet");
    Check("chkRemoveIntChecks", "Disable interger overflow checking", "RemoveIntChecks");
    AddWarnings(false);
  }
};

class TVBDotNetCompilerOptionsFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerOptionsFrame() : TCompilerFrame("Options") {
    AddSymbols();
    Edit("edtMainClass", "Main class:", "MainClass");
    Edit("edtRootNameSpace", "Root namespace:", "RootNameSpace");
    Edit("edtSDKPath", "SDK path:", "SDKPath").Folder("Select the SDK directory");
    AddOutputOptions();
    Check("chkVerbose", "Output extra information during compilation", "Verbose");
  }
};

class TVBDotNetCompilerResourcesFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerResourcesFrame() : TCompilerFrame("Resources && Language") {
    Heading("Resources");
    AddResources();
    Edit("edtIcon", "Icon:", "Icon").File("Select File", std::string("Icon Files (*.ico)|*.ico|") + kAllFiles);
    Edit("edtWin32Resources", "Win32 resources:", "Win32Resources").File("Select File", kResourceFiles);
    Heading("Language");
    Check("chkOptionExplicit", "Require explicit declaration of variables", "OptionExplicit");
    Check("chkOptionStrict", "Enforce strict type sematics", "OptionStrict");
    DropDown("cbOptionCompare", "String comparisons:", "OptionCompare")
        .WithItems({"Binary (default)", "Use Locale-specific text semantics"});
  }
};

// ---- J# --------------------------------------------------------------------------------------------------------------------------------

class TJSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TJSharpCompilerMainFrame() : TCompilerMainFrame(Files("Files to compile", "Files", ';'), kAllFiles) { AddOutput(); }
};

class TJSharpCompilerDebuggingFrame : public TCompilerFrame {
 public:
  TJSharpCompilerDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    AddWarnings(true);
  }
};

class TJSharpCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TJSharpCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    Check("chkSecureScoping", "Make package-scoped members internal to the assembly", "SecureScoping");
    AddReferences();
  }
};

class TJSharpCompilerOptionsFrame : public TCompilerFrame {
 public:
  TJSharpCompilerOptionsFrame() : TCompilerFrame("Options") {
    AddSymbols();
    AddCodePage();
    Edit("edtMainClass", "Main method:", "MainClass");
    AddOutputOptions();
    Check("chkDisableLangExt", "Disable language extensions", "DisableLangExt");
    Heading("Java/COM");
    Table("grdJCPA", "JCPA", "Package", "Namespace");
  }
};

class TJSharpCompilerResourcesFrame : public TCompilerFrame {
 public:
  TJSharpCompilerResourcesFrame() : TCompilerFrame("Resources") {
    AddResources();
    Edit("edtWin32Resources", "Win32 resources:", "Win32Resources").File("Select File", kResourceFiles);
  }
};

// ---- Projects --------------------------------------------------------------------------------------------------------------------------

class TProjectCompilerFrame : public TToolPage<TDotNetToolBaseFrame> {
 public:
  TProjectCompilerFrame() : TProjectCompilerFrame("C# Project") {}
  void ReadActionData(TMwAction& action) override {
    TToolPage::ReadActionData(action);
    Find("edtProjectFile").Browses = {
        {TBrowse::Open, "Select File", OfProject([](const auto& compiler) { return compiler.GetProjectFilter(); })}};
    LoadConfigurations();
  }
  void Press(TControl& button) override {
    if (button.Name == "btnReload") LoadConfigurations();
    TToolPage::Press(button);
  }
  void Browse(TControl& control, const TBrowse& way) override {
    TToolPage::Browse(control, way);
    if (control.Name == "edtProjectFile") LoadConfigurations();
  }

 protected:
  explicit TProjectCompilerFrame(const char* name) : TToolPage(name) {
    Heading("Project");
    Edit("edtProjectFile", "Project file:", "ProjectFile");
    Combo("cbConfigName", "Configuration:", "ConfigName");
    Button("btnReload", "Reload").Beside();
    PathList("edtLibLocations", "Assembly search paths:", "LibLocations", Files("Assembly Search Paths", "Add Search Path"));
    Heading("Compact framework");
    Edit("edtCFResGen", "Compact framework resource compiler:", "CFResGen")
        .File("Select File", "CF ResGen Compiler(CFResGen.exe)|CFResGen.exe");
    Edit("edtSDKPath", "Compact framework path:", "SDKPath").Folder("Select Compact Framework SDK Path");
    Note("", "(Use the MSBuild action for Visual Studio 2005/.NET Framework 2.0 and newer.)");
    AddVersion();
  }

 private:
  // Asks the action, whatever its language is.
  template <class TAsk>
  auto OfProject(TAsk ask) -> decltype(ask(std::declval<const TMwCSProjCompilerAction&>())) {
    if (auto cs = dynamic_cast<TMwCSProjCompilerAction*>(FAction)) return ask(*cs);
    if (auto vb = dynamic_cast<TMwVBProjCompilerAction*>(FAction)) return ask(*vb);
    if (auto js = dynamic_cast<TMwJSProjCompilerAction*>(FAction)) return ask(*js);
    return ask(dynamic_cast<TMwBorlandCSBuilderProjCompilerAction&>(*FAction));
  }
  void LoadConfigurations() {
    TStrings names;
    const std::string file = Expand(Find("edtProjectFile").Text());
    OfProject([&](const auto& compiler) { return compiler.LoadConfigListFromProject(file, names); });
    Find("cbConfigName").Items = names.Lines();
  }
};

class TVBProjPropertyPage : public TProjectCompilerFrame {
 public:
  TVBProjPropertyPage() : TProjectCompilerFrame("VB.NET Project") {}
};

class TJSharpPropertyPage : public TProjectCompilerFrame {
 public:
  TJSharpPropertyPage() : TProjectCompilerFrame("J# Project") {}
};

class TCSharpBuilderPropertyPage : public TProjectCompilerFrame {
 public:
  TCSharpBuilderPropertyPage() : TProjectCompilerFrame("C# Builder Project") {}
};

const TPageClasses kCompilerPages = {Page<TCSharpCompilerMainFrame>(),
                                     Page<TCSharpCompilerDebuggingFrame>(),
                                     Page<TCSharpCompilerAssembliesFrame>(),
                                     Page<TCSharpCompilerOptionsFrame>(),
                                     Page<TCSharpCompilerResourcesFrame>(),
                                     Page<TVBDOTNETCompilerMainFrame>(),
                                     Page<TVBDotNetCompilerAssembliesFrame>(),
                                     Page<TVBDotNetDebuggingFrame>(),
                                     Page<TVBDotNetCompilerOptionsFrame>(),
                                     Page<TVBDotNetCompilerResourcesFrame>(),
                                     Page<TJSharpCompilerMainFrame>(),
                                     Page<TJSharpCompilerDebuggingFrame>(),
                                     Page<TJSharpCompilerAssembliesFrame>(),
                                     Page<TJSharpCompilerOptionsFrame>(),
                                     Page<TJSharpCompilerResourcesFrame>(),
                                     Page<TProjectCompilerFrame>(),
                                     Page<TVBProjPropertyPage>(),
                                     Page<TJSharpPropertyPage>(),
                                     Page<TCSharpBuilderPropertyPage>()};

}  // namespace
}  // namespace Brantex
