#include "Forms/FilesAndDirListFrame.h"

#include <algorithm>

#include "Core/Utils/Path.h"
#include "Forms/UIFunctions.h"

namespace Brantex {

TFilesAndDirListFrame::TFilesAndDirListFrame(TSetup setup)
    : TPropertyPage(setup.PageName.empty() ? setup.Heading : setup.PageName),
      FSetup(std::move(setup)),
      FList((Heading(FSetup.Heading), List("lstFiles", "", FSetup.Property))),
      FEdit((Button("btnAdd", "Add"), Button("btnEdit", "Edit"))),
      FDelete(Button("btnDelete", "Delete")) {}

void TFilesAndDirListFrame::Rules(const TControl*) {
  FEdit.Enabled = FList.Selected.size() == 1;
  FDelete.Enabled = !FList.Selected.empty();
}

void TFilesAndDirListFrame::Press(TControl& button) {
  if (&button == &FEdit) return EditEntry();
  &button == &FDelete ? DeleteSelected(FList) : AddEntry();
}

void TFilesAndDirListFrame::AddEntry() {
  std::vector<std::string> items;
  if (FSetup.Files) items.push_back(FSetup.ManyFiles ? "Files..." : "File...");
  if (FSetup.Folders) items.push_back("Folder...");
  if (FSetup.Other) items.push_back("Other...");
  const int choice = items.size() == 1 ? 0 : Host().Choose(items);
  if (choice < 0) return;
  std::string entry;
  if (items[size_t(choice)].starts_with("File")) {
    if (FSetup.ManyFiles) {
      for (const std::string& file : TUIFunctions::BrowseForFiles(Host(), {}, FSetup.Filter, "Select File")) Append(AsWritten(file), true);
    } else if (TUIFunctions::BrowseForFile(Host(), entry, FSetup.Filter, "Select File")) {
      Append(AsWritten(entry), true);
    }
  } else if (items[size_t(choice)] == "Folder...") {
    if (TUIFunctions::BrowseForDirectory(Host(), entry, "Select a folder"))
      Append(AsWritten(TPathUtils::EnsureTrailingDelimiter(entry)) + FSetup.FolderWildcard, false);
  } else {
    entry = FSetup.OtherWildcard;
    if (Host().AskText("Other Filespec", "Filespec:", entry)) Append(entry, true);
  }
}

void TFilesAndDirListFrame::Append(std::string entry, bool check) {
  auto isThere = [&] { return std::ranges::find(FList.Rows, std::vector{entry}) != FList.Rows.end(); };
  if (entry.empty() || isThere() || (check && !CheckFileName(entry)) || isThere()) return;
  TRows rows = FList.Rows;
  rows.push_back({entry});
  FList.Selected = {int(rows.size()) - 1};
  ChangeRows(FList, rows);
}

// An edited entry goes to the end, an emptied one is gone.
void TFilesAndDirListFrame::EditEntry() {
  if (FList.Selected.empty()) return;
  const size_t row = size_t(FList.Selected[0]);
  std::string entry = FList.Rows[row][0];
  if (!Host().AskText("Edit value", "New value:", entry) || !CheckFileName(entry)) return;
  FList.Rows.erase(FList.Rows.begin() + long(row));
  FList.Selected.clear();
  entry.empty() ? ChangeRows(FList, FList.Rows) : Append(entry, false);
}

}  // namespace Brantex
