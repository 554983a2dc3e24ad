#include "PlugIns/DotNetFrameWork/Pages/VersionPage.h"

namespace Brantex {
namespace {

constexpr const char* kManifests = "Manifest Files (*.manifest)|*.manifest|All Files|*.*";

class TMwMageActionFrame : public TDotNetToolBaseFrame {
 public:
  TMwMageActionFrame() : TDotNetToolBaseFrame("Mage Options") {
    Edit("edtProjectPath", "Project path", "ProjectPath").Folder("Select Directory");
    Edit("edtProjectName", "Project name", "ProjectName");
    Edit("edtVersion", "Project version", "Version");
    Combo("cbProcessor", "Target processor", "TargetProcessor").WithItems({"msil", "x86", "ia64", "amd64"});
    Combo("cbTrustLevel", "Trust level", "TrustLevel").WithItems({"Internet", "Intranet", "FullTrust"});
    Edit("edtCertificate", "Certificate path", "Certificate").File("Select File", "Certificate Files (*.pfx)|*.pfx|All Files|*.*");
    Password("edtPassword", "Certificate password", "CertPassword");
    AddVersion();
  }
};

class TMwMageModeFrame : public TPropertyPage {
 public:
  TMwMageModeFrame() : TPropertyPage("Manifest Options") {
    Radio("rbApplication", "Application manifest", "ManifestType=mmApplication");
    BeginPanel("pnlApplication");
    Edit("edtApplicationFiles", "Application files", "ApplicationFilesPath").Folder("Select Directory");
    Edit("edtAppToFile", "Filename (leave blank for default)", "AppToFile").SaveFile("Select File", kManifests);
    EndPanel();
    Radio("rbDeployment", "Deployment manifest", "ManifestType=mmDeployment");
    BeginPanel("pnlDeployment");
    Edit("edtDeployToFile", "Filename (leave blank for default)", "DeployToFile")
        .SaveFile("Select File", "Application Files (*.application)|*.application|All Files|*.*");
    Edit("edtAppManifest", "Application manifest path", "AppManifestPath").File("Select File", kManifests);
    Edit("edtProviderUrl", "Provider URL", "ProviderUrl");
    Check("chkInstallLocal", "Allow local install", "InstallLocal");
    EndPanel();
    Radio("rbUpdate", "Update manifest", "ManifestType=mmUpdate");
    Edit("edtUpdateTarget", "Target manifest", "UpdateTarget").File("Select File", "All Files|*.*");
  }

 protected:
  void Rules(const TControl*) override {
    Find("pnlApplication").Enabled = Find("rbApplication").On();
    Find("pnlDeployment").Enabled = Find("rbDeployment").On();
    Find("edtUpdateTarget").Enabled = Find("rbUpdate").On();
  }
};

class TResGenFrame : public TDotNetToolBaseFrame {
 public:
  TResGenFrame() : TDotNetToolBaseFrame("Resources") {
    Edit("edtWorkingDirectory", "Working directory", "WorkingDirectory").Folder("Select Directory");
    Edit("edtOutputFile", "Output file", "OutputFile")
        .SaveFile("Select File",
                  "Resources (*.resources)|*.resources|ResX Files (*.resx)|*.resx|Text Files (*.txt)|*.txt|All Files (*.*)|*.*");
    Edit("edtTypeAssembly", "Type assembly", "TypeAssemblyFileName").File("Select File", "Assemblies|*.dll;*.exe|All Files|*.*");
    Check("chkCreateClass", "Create a strongly-typed resource class file", "CreateClassFile");
    BeginPanel("pnlClass");
    Combo("cbLanguage", "Language", "ClassLanguage").WithItems({"C#", "VisualBasic"});
    Check("chkPublicClass", "Public Class", "IsPublicClass");
    Edit("edtNamespace", "Namespace", "Namespace");
    Edit("edtClass", "Class", "StrongClassName");
    Edit("edtClassFile", "File", "ClassFileName");
    EndPanel();
    AddVersion();
  }

 protected:
  void Rules(const TControl* changed) override {
    TDotNetToolBaseFrame::Rules(changed);
    Find("pnlClass").Enabled = Find("chkCreateClass").On();
  }
};

class TResGenInputFrame : public TPropertyPage {
 public:
  TResGenInputFrame() : TPropertyPage("Input Files") {
    List("lstFiles", "", "InputFiles");
    Edit("edtFile", "", "")
        .AddedBy("btnAdd")
        .File("Select File", "ResX Files (*.resx)|*.resx|Text Files (*.txt)|*.txt|All Files (*.*)|*.*");
    Button("btnAdd", "Add").Beside();
    Button("btnRemove", "Remove");
    Button("btnClear", "Clear").Beside();
  }
  void Press(TControl& button) override {
    TControl& list = Find("lstFiles");
    if (button.Name == "btnRemove") return DeleteSelected(list);
    if (button.Name == "btnClear") return ChangeRows(list, {});
    TControl& file = Find("edtFile");
    if (file.Text().empty()) Browse(file, file.Browses[0]);
    if (file.Text().empty()) return;
    TRows rows = list.Rows;
    rows.push_back({file.Text()});
    file.Value = "";
    ChangeRows(list, rows);
  }
};

const TPageClasses kManifestAndResourcePages = {Page<TMwMageActionFrame>(), Page<TMwMageModeFrame>(), Page<TResGenFrame>(),
                                                Page<TResGenInputFrame>()};

}  // namespace
}  // namespace Brantex
