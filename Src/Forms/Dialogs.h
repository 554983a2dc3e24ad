#pragma once
#include "Forms/Page.h"
#include "Platform/Strings.h"

// Dialogs that the pages of several packages use. Each answers true for OK; otherwise what it was given stays as it was.
namespace Brantex {

enum class TMwPathEditOptions { poSelectDir, poSelectFile };

struct TPathEdit {
  std::string Caption = "Search path", Title = "Ordered List of Search Paths";
  std::string FileFilter;  // for poSelectFile
  char Separator = ';';
  TMwPathEditOptions Options = TMwPathEditOptions::poSelectDir;
  bool NoBrowseButton = false;
};
bool EditPath(IPageHost& host, std::string& path, const TPathEdit& settings);

// A memo with one file on each line, and above it a field for new ones: what the field's two buttons do. Several files stand in it with commas.
void ChooseNewFiles(IPageHost& host, TPage& page, TControl& edit, const std::string& title);
void AddNewFiles(TPage& page, TControl& edit, TControl& list);

bool EditFileList(IPageHost& host, const std::string& title, TStrings& files);

bool SelectFileOrDirectory(IPageHost& host, const std::string& caption, std::string& selection, const std::string& fileFilter);

// `defaults` has a line "name=caption|1" for each item, 0 for one that isn't ticked; `changes` a line "name=1" or "name=0" for each that
// differs.
bool DisplayCheckListForm(IPageHost& host, const std::string& caption, TStrings& changes, const TStrings& defaults);

}  // namespace Brantex
