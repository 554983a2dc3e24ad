#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// A page for files that come from a specification or from a file set of the project.
class TFileSourcePage : public TPropertyPage {
 protected:
  using TPropertyPage::TPropertyPage;
  TControl& AddSource(const std::string& caption, std::string_view spec, std::string_view fileSet) {
    Radio("rbFileSpec", caption, "UseFileSet=False");
    TControl& source = Edit("txtSource", "", spec).File("Select File", "All Files (*.*)|*.*");
    Radio("rbFileSet", "FileSet", "UseFileSet=True");
    DropDown("cbFileSet", "", fileSet).ProjectObjects("FileSetObject");
    return source;
  }
  void Rules(const TControl*) override {
    Find("txtSource").Enabled = Find("rbFileSpec").On();
    Find("cbFileSet").Enabled = Find("rbFileSet").On();
  }
};

}  // namespace Brantex
