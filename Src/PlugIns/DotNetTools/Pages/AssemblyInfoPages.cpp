#include "Core/ProjectObjects/DesignService.h"
#include "Core/ProjectObjects/PropertySets/Classes.h"
#include "Forms/UIFunctions.h"
#include "PlugIns/DotNetTools/Pages/ToolPage.h"

namespace Brantex {
namespace {

constexpr const char* kSources =
    "AssemblyInfo Files|AssemblyInfo.*|C# Files (*.cs)|*.cs|VB.Net Files (*.vb)|*.vb|J# Files (*.jsl)|*.jsl|C++ Files (*.cpp)|*.cpp|"
    "Pascal Files (*.pas)|*.pas|All Files (*.*)|*.*";

// A page that offers the property sets of the project that describe an assembly.
class TAssemblySetsFrame : public TToolPage<> {
 protected:
  using TToolPage::TToolPage;
  TControl& AssemblySets(const char* caption, std::string_view property) {
    return DropDown("cbPropertySet", caption, property).ProjectObjects("PropertySetObject");
  }
  void FillNames(TControl& control) override {
    control.Items = {""};
    for (const auto& set :
         DesignObjects<TMwPropertySetObject>("\".Net Assembly Numbers\",\".Net Assembly Info\"", &TMwPropertySetObject::TypeName))
      control.Items.push_back(set->GetName());
    if (control.Index() < 0) control.Items.push_back(control.Text());
  }
};

class TAssemblyInfoUpdaterFrame : public TAssemblySetsFrame {
 public:
  TAssemblyInfoUpdaterFrame() : TAssemblySetsFrame("Options") {
    Heading("File(s)");
    Memo("memFiles", "", "Selection").WithHint("Place each AssemblyInfo file on a new line.");
    Button("btnAddFile", "Add File...");
    Check("chkBackup", "Backup files before modifying", "BackupFiles");
    Check("chkRecurse", "Recurse subdirectories", "Recurse");
    Check("chkUpdateOnly", "Update only (no new attributes)", "UpdateOnly");
    Heading("Update assembly version");
    Check("chkVersion", "Update AssemblyVersion attribute from property set:", "UpdateAssemblyVersion");
    Check("chkFileVersion", "Update AssemblyFileVersion attribute from property set:", "UpdateAssemblyFileVersion");
    AssemblySets("", "PropertySetForVersion");
    Check("chkFullyQualify", "Fully Qualify propertyset attributes", "FullyQualifyPropSet");
  }
  void Press(TControl& button) override {
    TControl& files = Find("memFiles");
    std::vector<std::string> lines = Text::SplitLines(files.Text());
    std::erase_if(lines, [](const std::string& line) { return Text::IsBlank(line); });
    std::string file = lines.empty() ? std::string() : Expand(lines.back());
    file.erase(file.rfind('/') + 1);
    if (!TUIFunctions::BrowseForFile(Host(), file, kSources, "Select File")) return;
    lines.push_back(AsWritten(file));
    Change(files, Text::Join(lines, "\n"));
  }

 protected:
  void Rules(const TControl* changed) override {
    TAssemblySetsFrame::Rules(changed);
    Find("cbPropertySet").Enabled = Find("chkVersion").On() || Find("chkFileVersion").On();
  }
};

class TAssemblyInfoUpdaterEntriesFrame : public TToolPage<> {
 public:
  TAssemblyInfoUpdaterEntriesFrame() : TToolPage("Attributes") {
    Table("veAttributes", "Attributes", "Attribute", "Value");
    Button("btnEditValue", "Edit value...");
  }
  void Press(TControl& button) override {
    TControl& grid = Find("veAttributes");
    if (button.Name != "btnEditValue" || grid.Selected.empty()) return TToolPage::Press(button);
    TRows rows = grid.Rows;
    if (TUIFunctions::EditTextField(Host(), rows[size_t(grid.Selected[0])][1])) ChangeRows(grid, rows);
  }

 protected:
  void Rules(const TControl* changed) override {
    TToolPage::Rules(changed);
    Find("btnEditValue").Enabled = Find("veAttributes").Selected.size() == 1;
  }
};

class TAssemblyInfoToPropSetFrame : public TAssemblySetsFrame {
 public:
  TAssemblyInfoToPropSetFrame() : TAssemblySetsFrame("PropertySet from AssemblyInfo") {
    AssemblySets("Property set", "PropertySetName");
    Edit("edtFile", "AssemblyInfo file", "AssemblyInfoPath").File("Select File", kSources);
    Heading("Options");
    Check("chkFailVersion", "Fail if a complete AssemblyVersion attribute is not present", "FailIncompleteVersion");
    Check("chkFailNone", "Fail if no properties are assigned", "FailNoProperties");
  }
};

const TPageClasses kAssemblyInfoPages = {Page<TAssemblyInfoUpdaterFrame>(), Page<TAssemblyInfoUpdaterEntriesFrame>(),
                                         Page<TAssemblyInfoToPropSetFrame>()};

}  // namespace
}  // namespace Brantex
