#include "PlugIns/DotNetUnoffered/Pages/EntryLists.h"
#include "PlugIns/DotNetTools/Pages/ToolPage.h"
#include "PlugIns/DotNetUnoffered/MwFxCopAction.h"

namespace Brantex {
namespace {

constexpr const char* kAssemblies = "Assemblies (*.exe;*.dll)|*.exe;*.dll|All files (*.*)|*.*";

class TFrameFxCopTargets : public TEntryListsFrame {
 public:
  TFrameFxCopTargets() : TEntryListsFrame("Targets") {
    Edit("edtProjectFile", "Project file", "ProjectFile").File("Select File", "FxCop Projects (*.FxCop)|*.FxCop|All files (*.*)|*.*");
    Entries({"lstTargets", "Targets", "Targets", kAssemblies, "Select a folder containing target assemblies", "Other target", "Filename:"});
  }
};

class TFrameFxCopRules : public TEntryListsFrame {
 public:
  TFrameFxCopRules() : TEntryListsFrame("Rules") {
    Entries({"lstRules", "Rule assemblies and folders", "Rules", kAssemblies, "Select a folder containing rules assemblies", "Other rule",
             "Filename:", "*.*", "Default Rules Folder", "$(FxCopDir)\\Rules"});
    Memo("memExclude", "Exclude specific rules", "").WithHint("one rule per line");
  }
  void ReadActionData(TMwAction& action) override {
    TEntryListsFrame::ReadActionData(action);
    TStrings rules;
    rules.SetCommaText(GetText(action, "ExludeRules"));
    Find("memExclude").Value = Text::Join(rules.Lines(), "\n");
    Find("memExclude").SetUnchanged();
  }
  void WriteActionData(TMwAction& action) override {
    const TControl& excluded = Find("memExclude");
    if (excluded.IsChanged()) SetText(action, "ExludeRules", TStrings(Text::SplitLines(excluded.Text())).GetCommaText());
    TEntryListsFrame::WriteActionData(action);
  }
};

class TFrameFxCopAdditional : public TEntryListsFrame {
 public:
  TFrameFxCopAdditional() : TEntryListsFrame("Directories and Imports") {
    Entries({"lstDirectories", "Target assemblies dependency folders", "Directories", "", "Select Directory"});
    Check("chkSearchGac", "Search global assembly cache for missing references", "SearchGac");
    Entries({"lstImports", "Import reports and projects", "ImportReports",
             "FxCop Projects and Reports (*.FxCop;*.xml)|*.FxCop;*.xml|All files (*.*)|*.*",
             "Select a folder containing reports and/or project sto import:", "Other imports", "File/Folder:"});
  }
};

class TFrameFxCopTypesAndMembers : public TEntryListsFrame {
 public:
  TFrameFxCopTypesAndMembers() : TEntryListsFrame("Types and Members") {
    Entries({"lstTypes", "Types and members to check", "AnalyzeTypes", "", "", "Add type or member to check", "Name:", "*"});
  }
};

class TFrameFxCopOptions : public TPropertyPage {
 public:
  TFrameFxCopOptions() : TPropertyPage("Options") {
    const char* stylesheets = "XSL files (*,xsl;*.xslt)|*.xsl;*.xslt|All files (*.*)|*.*";
    Edit("edtOutput", "Output filename:", "OutputFilename").SaveFile("Select File", "Report files (*.xml)|*.xml|All files (*.*)|*.*");
    Edit("edtPlatform", "Platform folder:", "PlatformFolder")
        .Folder("Select the folder containing the mscorlib.dll used when compiling the target assemblies:");
    Edit("edtTransformation", "Transformation XSL:", "TransformationXSL").File("Select File", stylesheets);
    Edit("edtOutXSL", "Out XSL file (referenced by the xml-stylesheet processing instruction in the analysys report):", "OutXSL")
        .File("Select File", stylesheets);
    Check("chkCapture", "Capture output", "CaptureOutput");
    Check("chkSummary", "Include summary report in output", "SummaryReport");
    Check("chkUpdate", "Update project file", "UpdateProjectFile");
    Check("chkVerbose", "Verbose", "VerboseReport");
    Check("chkApplyXSL", "Apply XSL tranformation to the analysis report", "ApplyXSLToReport");
    Check("chkIgnoreGenerated", "Ignore generated code", "IgnoreGenerated");
    Combo("cbCulture", "Spelling culture:", "Culture")
        .WithItems(Text::Split(
            "af ar az be bg ca cs da de dv el en es et eu fa fi fo fr gl gu he hi hr hu hy id is it ja ka kk kn ko kok ky lt lv mk mn "
            "mr ms nl no pa pl pt ro ru sa sk sl sq sr sv sw syr ta te th tr tt uk ur uz vi zh-CHS zh-CHT",
            ' '));
  }
};

class TFxCopOptionsFrame : public TOptionPage {
 public:
  TFxCopOptionsFrame() : TOptionPage("FxCop") {
    Edit("edtLocation", "FxCop location", "FxCopExe").File("Select File", "FxCopCmd.Exe|FxCopCmd.exe");
  }
  void ReadOptions(TMwOptionsObject& options) override {
    dynamic_cast<TMwFxCopOptions&>(options).GetFxCopExe();  // looks for it when nobody has told
    TOptionPage::ReadOptions(options);
  }
};

const TPageClasses kAnalysisPages = {Page<TFrameFxCopTargets>(),    Page<TFrameFxCopRules>(),
                                     Page<TFrameFxCopAdditional>(), Page<TFrameFxCopTypesAndMembers>(),
                                     Page<TFrameFxCopOptions>(),    OptionPage<TFxCopOptionsFrame>("FxCop")};

}  // namespace
}  // namespace Brantex
