#include "Forms/FileSelectionsForm.h"

#include <algorithm>

#include "Core/Utils/Path.h"
#include "Forms/UIFunctions.h"

namespace Brantex {
namespace {

constexpr const char* kFilter = "Text (*.txt)|*.txt";

// The folder of a path on the target, which has no drives and "\" for its root.
std::string OnTarget(std::string_view path) { return Text::Replace(path, "/", "\\"); }

bool IsFolder(const std::string& path) { return TPathUtils::DirectoryExists(path) && !Text::EndsWith(path, ".zip"); }

}  // namespace

TFileSelectionsForm::TFileSelectionsForm(TFileSelectionList selections)
    : TForm("File Selection"),
      FSelections(std::move(selections)),
      FRows(List("lstSelections", "", "")),
      FPath(Edit("txtFile", "File/folder:", "")),
      FPattern(Edit("txtFileSpec", "File spec:", "").Beside()),
      FRecurse(Check("chkRecurse", "Recurse", "")),
      FRegExpr(Check("chkRegExpr", "Regular Expression", "").Beside()),
      FDestination(Edit("txtDestination", "Destination:", "")),
      FAdd(Button("btnAdd", "Add")),
      FUpdate(Button("btnUpdate", "Update")),
      FRemove(Button("btnRemove", "Remove")),
      FLoad(Button("btnLoad", "Load Selection from File")),
      FSave(Button("btnSave", "Save Selection to File")) {
  FRows.Columns = {{"Type"}, {"Recurse"}, {"File/Folder"}, {"Destination"}};
  FDestination.Value = "\\";
  ShowRows();
}

// Selections that look alike share a row.
void TFileSelectionsForm::ShowRows() {
  FRows.Rows.clear();
  for (int i = 0; i < FSelections.GetSelectionCount(); ++i) AddRow(FSelections.GetSelectionAtIndex(i));
  Select(FRows, FRows.Rows.empty() ? std::vector<int>() : std::vector{0});
}

void TFileSelectionsForm::AddRow(const TFileSelection& s) {
  const std::vector<std::string> row = {s.FIsFolder ? "Folder" : "File",
                                        !s.FIsFolder ? ""
                                        : s.FRecurse ? "Yes"
                                                     : "No",
                                        s.GetSelection(), s.FDestination};
  auto isSame = [&](const auto& other) { return other[2] == row[2] && other[3] == row[3]; };
  auto found = std::ranges::find_if(FRows.Rows, isSame);
  if (found == FRows.Rows.end()) FRows.Rows.push_back(row);
  FRows.Selected = {int(std::ranges::find_if(FRows.Rows, isSame) - FRows.Rows.begin())};
}

TFileSelection* TFileSelectionsForm::SelectionOf(int row) {
  const std::vector<std::string>& cells = FRows.Rows[size_t(row)];
  return FSelections.FindSelection(cells[2], cells[3]);
}

void TFileSelectionsForm::ShowSelection(const TFileSelection& selection) {
  FIsOfRow = false;
  FPath.Value = selection.FPath;
  FPattern.Value = selection.GetRegExprPattern();
  FRecurse.Value = selection.FRecurse;
  FRegExpr.Value = selection.FIsRegExpr;
  FDestination.Value = selection.FDestination;
  for (TControl* control : {&FPattern, &FRecurse, &FRegExpr}) control->Enabled = selection.FIsFolder;
  for (TControl* control : {&FPath, &FPattern, &FRecurse, &FRegExpr, &FDestination}) control->SetUnchanged();
}

void TFileSelectionsForm::Rules(const TControl* changed) {
  if (changed == &FRows && !FRows.Selected.empty()) {
    if (const TFileSelection* selection = SelectionOf(FRows.Selected[0])) ShowSelection(*selection), FIsOfRow = true;
  }
  if (changed == &FPath && (TPathUtils::FileExists(FPath.Text()) || IsFolder(FPath.Text()))) {
    for (TControl* control : {&FPattern, &FRecurse, &FRegExpr}) control->Enabled = IsFolder(FPath.Text());
  }
  auto isChanged = [](const TControl* control) { return control->IsChanged(); };
  const bool isEdited =
      std::ranges::any_of(std::vector<const TControl*>{&FPath, &FPattern, &FRecurse, &FRegExpr, &FDestination}, isChanged);
  FAdd.Enabled = !FPath.Text().empty() && !FSelections.DoesSelectionExist(Typed().GetSelection(), FDestination.Text());
  FUpdate.Enabled = FRows.Selected.size() == 1 && !FPath.Text().empty() && isEdited;
  FRemove.Enabled = !FRows.Selected.empty();
  FSave.Enabled = FSelections.GetSelectionCount() > 0;
}

// ---- Adding and changing ---------------------------------------------------------------------------------------------------------------

void TFileSelectionsForm::Pick(const std::string& path) {
  TFileSelection selection;
  selection.FPath = path;
  selection.FIsFolder = selection.FRecurse = IsFolder(path);
  if (selection.FIsFolder) selection.FDestination = OnTarget(path);
  ShowSelection(selection);
  Rules(nullptr);
}

void TFileSelectionsForm::PickOpened(const std::string& folder) {
  TFileSelection selection;
  selection.FPath = folder;
  selection.FIsFolder = true;
  selection.FRecurse = FRecurse.On();
  ShowSelection(selection);
  Rules(nullptr);
}

void TFileSelectionsForm::AddPicked(const std::vector<std::string>& paths, TFolders folders) {
  auto add = [&](const std::string& path, bool isFolder, const std::string& destination) {
    TFileSelection& selection = FSelections.AddSelection("");
    std::error_code none;
    const auto size = isFolder ? 0 : std::filesystem::file_size(path, none);
    selection.FPath = path;
    selection.FIsFolder = selection.FRecurse = isFolder;
    selection.FDestination = destination;
    if (!isFolder && !none) selection.FSize = std::to_string(size / 1024) + "KB";
    AddRow(selection);
  };
  for (const std::string& path : paths) {
    if (!IsFolder(path)) {
      add(path, false, "\\");
    } else if (folders == AsFolders) {
      add(path, true, OnTarget(path));
    } else {
      TStrings files;
      TFileSelection::ProcessFolder(files, path, "*", folders == AsFiles, false, true);
      for (const std::string& file : files) add(file, false, OnTarget(std::filesystem::path(file).parent_path().string()));
    }
  }
  Rules(&FRows);
}

TFileSelection TFileSelectionsForm::Typed() const {
  TFileSelection selection;
  selection.FPath = FPath.Text();
  selection.FRegExprPattern = FPattern.Text();
  selection.FIsFolder = FPattern.Enabled;
  selection.FRecurse = FRecurse.On();
  selection.FIsRegExpr = FRegExpr.On();
  selection.FDestination = FDestination.Text();
  return selection;
}

bool TFileSelectionsForm::CheckDestination() {
  if (FDestination.Text().empty()) FDestination.Value = "\\";
  const std::string text = FDestination.Text();
  std::string reason;
  if (text[0] != '\\') reason = "The destination must start with a \"\\\"";
  else if (text.find_first_of("/:*?\"<>|") != text.npos)
    reason = "The destination directory can't contain the following characters:  / : * ? \" < > |";
  if (!reason.empty()) Host().Ask("File Selection", "Unable to add/modify selection: \r\n\r\n" + reason, {"OK"});
  return reason.empty();
}

void TFileSelectionsForm::Press(TControl& button) {
  if (&button == &FRemove) Remove();
  else if (&button == &FLoad) Load();
  else if (&button == &FSave) Save();
  else if (!CheckDestination()) return;
  else if (&button == &FAdd) AddRow(FSelections.AddSelection("") = Typed());
  else if (&button == &FUpdate) {
    const TFileSelection changed = Typed();
    if (TFileSelection* selection = SelectionOf(FRows.Selected[0])) *selection = changed;
    ShowRows();
    AddRow(changed);  // its row, which it may share now
  }
  Rules(&FRows);
}

// Another path is another selection; anything else belongs to the one that was shown.
bool TFileSelectionsForm::TakeRest() {
  const bool isRowEdited = FIsOfRow && !FPath.IsChanged() && FUpdate.Enabled;
  const bool isNew = (FPath.IsChanged() || FPattern.IsChanged() || FDestination.IsChanged()) && FAdd.Enabled;
  if (!isRowEdited && !isNew) return true;
  if (!CheckDestination()) return false;
  Press(isRowEdited ? FUpdate : FAdd);
  return true;
}

void TFileSelectionsForm::Remove() {
  for (int row : FRows.Selected) FSelections.DeleteSelection(FRows.Rows[size_t(row)][2], FRows.Rows[size_t(row)][3]);
  ShowRows();
}

void TFileSelectionsForm::Load() {
  std::string name;
  if (!TUIFunctions::BrowseForFile(Host(), name, kFilter, "Load Selection from File")) return;
  try {
    FSelections = TFileSelectionList(name);
    ShowRows();
    Host().Ask("File Selection", "Selections Loaded.", {"OK"});
  } catch (const std::exception& e) {
    Host().Ask("File Selection", std::string("Error loading selections: ") + e.what(), {"OK"});
  }
}

void TFileSelectionsForm::Save() {
  std::string name;
  if (!TUIFunctions::BrowseForFile(Host(), name, kFilter, "Save Selection to File", true)) return;
  try {
    FSelections.SaveSelectionsToFile(name);
    Host().Ask("File Selection", "Selections Saved.", {"OK"});
  } catch (const std::exception& e) {
    Host().Ask("File Selection", e.what(), {"OK"});
  }
}

}  // namespace Brantex
