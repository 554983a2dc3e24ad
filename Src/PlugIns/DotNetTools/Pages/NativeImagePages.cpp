#include "Forms/UIFunctions.h"
#include "PlugIns/DotNetFrameWork/Pages/VersionPage.h"

namespace Brantex {
namespace {

class TNGen20AssemblyFrame : public TDotNetToolBaseFrame {
 public:
  TNGen20AssemblyFrame() : TDotNetToolBaseFrame("Assembly") {
    Radio("rbFile", "Specify assembly by file:", "UseAssemblyName=False");
    Edit("edtFile", "", "AssemblyPath").File("Select Assembly", "Assemblies (*.dll, *.exe)|*.dll;*.exe");
    Radio("rbName", "Specify an assembly in the global assembly cache:", "UseAssemblyName=True");
    Edit("edtName", "", "AssemblyName");
    Note("", "Properties of the assembly are given after its name, separated by commas:\nits version, processor architecture and so on.");
    AddVersion();
  }
};

class TNGen20OptionsFrame : public TPropertyPage {
 public:
  TNGen20OptionsFrame() : TPropertyPage("Options") {
    Check("chkDebug", "Generate images for use with a debugger (/Debug)", "Debug");
    Check("chkProfile", "Generate images for use with a profiler (/Profile)", "Profile");
    Check("chkNoDep", "Minimise the native image dependencies that are generated (/NoDependencies)", "NoDep");
    Check("chkExeConfig", "Configure using executable assembly (/ExeConfig:)", "UseExecConfig");
    Edit("edtExeConfig", "", "ExeConfigPath").File("Select Executable", "Executables|*.exe|All Files|*.*");
    Check("chkAppBase", "Configure using appbase directory (/AppBase:)", "UseAppBase");
    Edit("edtAppBase", "", "AppBasePath").Folder("Select App Base Directory");
    Check("chkQueued", "Queue for execution by the native image service (/queue)", "Queued");
    DropDown("cbPriority", "... with priority", "").WithItems({"1 (highest)", "2", "3 (lowest)"});
    Check("chkVerbose", "Verbose execution (/verbose)", "Verbose");
  }
  void ReadActionData(TMwAction& action) override {
    FHasPriority = action.ClassType().FindProperty("QueuePriority") != nullptr;
    TPropertyPage::ReadActionData(action);
  }
  void WriteActionData(TMwAction& action) override {
    TPropertyPage::WriteActionData(action);
    if (FHasPriority && Find("cbPriority").Index() >= 0) SetText(action, "QueuePriority", std::to_string(Find("cbPriority").Index() + 1));
  }

 protected:
  void Rules(const TControl* changed) override {
    if (!changed && FHasPriority) Find("cbPriority").Value = FAction->ClassType().FindProperty("QueuePriority")->Get(*FAction).ToInt() - 1;
    Find("cbPriority").Visible = FHasPriority;
    // Who chooses a file or folder wants it.
    if (changed == &Find("edtExeConfig") && !changed->Text().empty()) Find("chkExeConfig").Value = true;
    if (changed == &Find("edtAppBase") && !changed->Text().empty()) Find("chkAppBase").Value = true;
  }

 private:
  bool FHasPriority = false;
};

class TNGen20UpdateFrame : public TDotNetToolBaseFrame {
 public:
  TNGen20UpdateFrame() : TDotNetToolBaseFrame("Options") {
    Check("chkQueued", "Queue for execution by the native image service (/queue)", "Queued");
    Check("chkVerbose", "Verbose execution (/verbose)", "Verbose");
    AddVersion();
  }
};

class TMSILAssemblerFrame : public TDotNetToolBaseFrame {
 public:
  TMSILAssemblerFrame() : TDotNetToolBaseFrame("Assembly Source") {
    Memo("memSource", "Source file(s)", "SourceFile");
    Note("", "(Put each source file on a new line)");
    Button("btnAddFile", "Add file...").Beside();
    Edit("edtResource", "Resource file (optional):", "ResourceFile")
        .File("Select Resource File", "Resource Files (*.res)|*.res|All Files|*.*");
    Edit("edtOutput", "Output file (optional):", "OutputFile")
        .SaveFile("Select Output File", "Assemblies (*.dll, *.exe)|*.dll;*.exe|All Files|*.*");
    Radio("rbExe", "Create executable file (/exe)", "BuildDLL=False");
    Radio("rbDLL", "Create DLL library file (/dll)", "BuildDLL=True");
    Check("chkDebug", "Generate debug info (/debug)", "Debug");
    Check("chkQuiet", "Suppress assembler progress output (/quiet)", "Quiet");
    Heading("Directives");
    AddNumber("Base", "Override image base (/base)", "ImageBase");
    AddNumber("Alignment", "Override alignment (/alignment)", "FileAlignment");
    AddNumber("Flags", "Override image flags (/flags)", "ImageFlags");
    AddNumber("Subsystem", "Override image subsytem (/subsystem)", "ImageSubsystem");
    Check("chkKey", "Sign with key (/key):", "UseKey");
    Edit("edtKey", "", "Key").Beside();
    Note("", "(Specify a Key File name or a Key Source. If specifying a Key Source use the format @SourceName.)");
    AddVersion();
  }
  void Press(TControl&) override {
    TControl& source = Find("memSource");
    const std::vector<std::string> lines = Text::SplitLines(Text::Trim(source.Text()));
    std::string name = lines.empty() ? std::string() : Expand(lines.back());
    if (!TUIFunctions::BrowseForFile(Host(), name, "IL Source Files (*.il)|*.il|All Files|*.*", "Select Source File")) return;
    name = AsWritten(name);
    const std::string before(Text::Trim(source.Text()));
    Change(source, before.empty() ? name : before + "\n" + name);
  }

 private:
  void AddNumber(const std::string& name, const char* caption, const std::string& property) {
    Check("chk" + name, caption, "Override" + property);
    Spin("sp" + name, "", property).Beside();
  }
};

const TPageClasses kNativeImagePages = {Page<TNGen20AssemblyFrame>(), Page<TNGen20OptionsFrame>(), Page<TNGen20UpdateFrame>(),
                                        Page<TMSILAssemblerFrame>()};

}  // namespace
}  // namespace Brantex
