#pragma once
#include "Forms/FileSelections.h"
#include "Forms/Page.h"

namespace Brantex {

// Composes a list of file selections: typed ones, and files and folders that its host has picked in a view of the file system.
class TFileSelectionsForm : public TForm {
 public:
  explicit TFileSelectionsForm(TFileSelectionList selections);  // a copy
  const TFileSelectionList& GetFileSelections() const { return FSelections; }

  // What is chosen in the view fills the fields. The files of a folder that is opened there go to the root of the target.
  void Pick(const std::string& path);
  void PickOpened(const std::string& folder);
  // Adds what is chosen there. A folder is one selection, or one for each file in it and, unless told, below it.
  enum TFolders { AsFolders, AsFiles, AsOwnFilesOnly };
  void AddPicked(const std::vector<std::string>& paths, TFolders folders);
  bool TakeRest();  // what was typed without a press of "Add" or "Update"; false: it is wrong, and he has been told why

  void Press(TControl& button) override;

 protected:
  void Rules(const TControl* changed) override;

 private:
  void ShowRows();
  void ShowSelection(const TFileSelection& selection);
  void AddRow(const TFileSelection& selection);
  TFileSelection* SelectionOf(int row);
  TFileSelection Typed() const;
  bool CheckDestination();
  void Remove();
  void Load();
  void Save();

  TFileSelectionList FSelections;
  bool FIsOfRow = false;  // what the fields show
  TControl &FRows, &FPath, &FPattern, &FRecurse, &FRegExpr, &FDestination, &FAdd, &FUpdate, &FRemove, &FLoad, &FSave;
};

}  // namespace Brantex
