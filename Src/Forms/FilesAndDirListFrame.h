#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// A page with one list of files, folders and wildcards, bound to a list of lines.
class TFilesAndDirListFrame : public TPropertyPage {
 public:
  struct TSetup {
    std::string Property, Heading, PageName = {};  // the page is called like its heading when it has no other name
    bool Files = true, Folders = true, Other = true, ManyFiles = true;
    std::string Filter = "All files (*.*)|*.*";
    std::string OtherWildcard = "*.*", FolderWildcard = "*.*";  // proposed for other entries; put behind a folder
  };
  explicit TFilesAndDirListFrame(TSetup setup);
  void Press(TControl& button) override;
  void Open(TControl&) override { EditEntry(); }

 protected:
  virtual bool CheckFileName(std::string& entry) { return true; }  // may change it; a chosen folder isn't asked about
  void Rules(const TControl* changed) override;

 private:
  void AddEntry();
  void EditEntry();
  void Append(std::string entry, bool check);

  TSetup FSetup;
  TControl &FList, &FEdit, &FDelete;
};

}  // namespace Brantex
