#pragma once
#include "Forms/PageHost.h"

// File dialogs as every page opens them. `name` is where they begin, with its variables expanded, and then what was chosen; false: nothing
// was.
namespace Brantex {
struct TControl;
}

namespace Brantex::TUIFunctions {

// A name of a new file without extension gets that of the chosen filter.
bool BrowseForFile(IPageHost& host, std::string& name, const std::string& filter, const std::string& title, bool save = false);
std::vector<std::string> BrowseForFiles(IPageHost& host, const std::string& name, const std::string& filter, const std::string& title);
bool BrowseForDirectory(IPageHost& host, std::string& name, const std::string& title);

// A larger field for a text, which may be that of a control.
bool EditTextField(IPageHost& host, std::string& text, const TControl* control = nullptr);

struct TFilter {
  std::string Caption;
  std::vector<std::string> Patterns;  // "*" for every file
};
// As people write them: "Text files|*.txt;*.log|All files|*.*", "*.pfx". There is always one for every file; it comes first where the
// others ask for programs, which have no extension here.
std::vector<TFilter> ParseFilter(const std::string& filter);

}  // namespace Brantex::TUIFunctions
