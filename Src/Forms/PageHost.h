#pragma once
#include <functional>
#include <string>
#include <vector>

namespace Brantex {

class TFileSelectionList;
class TForm;

struct TFileDialog {
  std::string Title;
  std::string Filter;  // "Text files (*.txt)|*.txt;*.log|All files|*.*"
  std::string Folder, FileName;
  bool Save = false, Many = false;
};

// What an editor does for its pages: all that needs a window. A test answers from a list.
class IPageHost {
 public:
  virtual ~IPageHost() = default;
  // The chosen files, with their whole paths, and the filter that was chosen, counted from 0. None: the user has changed his mind.
  virtual std::vector<std::string> ChooseFiles(const TFileDialog& dialog, int& filter) = 0;
  virtual bool ChooseFolder(const std::string& title, std::string& folder) = 0;  // begins in the given one
  virtual int Ask(const std::string& title, const std::string& text,
                  const std::vector<std::string>& buttons) = 0;  // the button's index, or -1
  virtual bool AskText(const std::string& title, const std::string& prompt, std::string& text) = 0;
  virtual int Choose(const std::vector<std::string>& items) = 0;  // a menu at the control that was pressed; the item's index, or -1
  virtual bool ShowForm(TForm& form) = 0;                         // true for OK
  // A copy of the list: only OK changes it, and whether hidden files count.
  virtual bool EditFileSelections(TFileSelectionList& list, bool& showsHidden) = 0;
  virtual void ShowVariableEditor() = 0;
  // Calls once, unless the page is gone by then. A later call with the same name takes the place of one that still waits.
  virtual void Later(const std::string& name, int milliseconds, const std::function<void()>& call) = 0;
};

}  // namespace Brantex
