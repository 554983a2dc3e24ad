#pragma once
#include "Forms/FileSelectionsForm.h"
#include "Hosts/Editor/PageView.h"

namespace Brantex {

// Folders, the files of the chosen one, and below them the selections that are made of both.
class TFileSelectionsDialog : public QDialog {
 public:
  TFileSelectionsDialog(QWidget* parent, const TFileSelectionList& selections, const TPageView::TPlace& place = {});
  const TFileSelectionList& Selections() const { return FForm.GetFileSelections(); }
  bool ShowsHidden() const { return FHidden->isChecked(); }

 protected:
  bool eventFilter(QObject* selections, QEvent* event) override;  // files that are dragged onto the selections

 private:
  QComboBox* MakeViews();
  void ShowFolder(const QString& path);
  void AddPicked();
  void Accept();

  TFileSelectionsForm FForm;
  TPageView* FView = nullptr;
  QFileSystemModel FFolders, FFiles;
  QTreeView *FTree = new QTreeView, *FList = new QTreeView;
  QListView* FIcons = new QListView;  // of the same files
  QStackedWidget* FLists = new QStackedWidget;
  QCheckBox* FHidden = new QCheckBox("Show Hidden Files and Directories");
};

}  // namespace Brantex
