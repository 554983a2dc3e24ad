#pragma once
#include "Core/Utils/Conversions.h"
#include "PlugIns/DotNetFrameWork/Pages/VersionPage.h"
#include "PlugIns/DotNetTools/Compilers/ProjectReader.h"
#include "PlugIns/DotNetTools/Pages/ToolPage.h"

namespace Brantex {

inline constexpr const char *kAllFiles = "All Files (*.*)|*.*", *kResourceFiles = "Resource Files (*.res)|*.res|All Files (*.*)|*.*";

inline TPathEdit Files(const char* caption, const char* title, char separator = ',', const char* mask = "*.*") {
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

inline bool ChooseCodePage(IPageHost& host, std::string& codePage) {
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

inline bool EditResourceList(IPageHost& host, std::string& list) {
  TDotNetResourceListEditForm form(list);
  if (!host.ShowForm(form)) return false;
  list = form.Resources();
  return true;
}

// ---- What the pages of all languages share ---------------------------------------------------------------------------------------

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

// ---- Projects --------------------------------------------------------------------------------------------------------------------------

class TProjectCompilerFrame : public TToolPage<TDotNetToolBaseFrame> {
 public:
  TProjectCompilerFrame() : TProjectCompilerFrame("C# Project") {}
  void ReadActionData(TMwAction& action) override {
    TToolPage::ReadActionData(action);
    Find("edtProjectFile").Browses = {{TBrowse::Open, "Select File", Language().GetProjectFilter()}};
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
  void LoadConfigurations() {
    TStrings names;
    TProjectReader::LoadConfigListFromProject(Language(), Expand(Find("edtProjectFile").Text()), names);
    Find("cbConfigName").Items = names.Lines();
  }
  const IProjectLanguage& Language() const { return dynamic_cast<const IProjectLanguage&>(*FAction); }
};

}  // namespace Brantex
