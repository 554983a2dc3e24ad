#include "Forms/UIFunctions.h"

#include <algorithm>

#include "Core/Utils/Path.h"
#include "Forms/Page.h"
#include "Platform/Text.h"

namespace Brantex::TUIFunctions {
namespace {

TFileDialog Dialog(const std::string& name, const std::string& filter, const std::string& title) {
  TFileDialog dialog{title, filter, TPathUtils::Native(name), {}};
  if (TPathUtils::DirectoryExists(dialog.Folder)) return dialog;
  const size_t end = dialog.Folder.rfind('/') + 1;
  dialog.FileName = dialog.Folder.substr(end);
  dialog.Folder.resize(end);
  return dialog;
}

bool HasExtension(const std::string& path) { return path.find('.', path.rfind('/') + 1) != path.npos; }

std::string ExtensionOf(const TFilter& filter) {
  const std::string& pattern = filter.Patterns[0];
  return pattern.starts_with("*.") ? pattern.substr(1) : std::string();
}

}  // namespace

bool BrowseForFile(IPageHost& host, std::string& name, const std::string& filter, const std::string& title, bool save) {
  TFileDialog dialog = Dialog(name, filter, title);
  dialog.Save = save;
  int chosen = 0;
  std::vector<std::string> files = host.ChooseFiles(dialog, chosen);
  if (files.empty()) return false;
  name = files[0];
  if (TPathUtils::FileExists(name) || HasExtension(name)) return true;
  const std::vector<TFilter> filters = ParseFilter(filter);
  if (chosen >= 0 && size_t(chosen) < filters.size()) name += ExtensionOf(filters[size_t(chosen)]);
  return true;
}

std::vector<std::string> BrowseForFiles(IPageHost& host, const std::string& name, const std::string& filter, const std::string& title) {
  TFileDialog dialog = Dialog(name, filter, title);
  dialog.Many = true;
  int chosen = 0;
  return host.ChooseFiles(dialog, chosen);
}

bool BrowseForDirectory(IPageHost& host, std::string& name, const std::string& title) {
  name = TPathUtils::Native(name);
  return host.ChooseFolder(title, name);
}

bool EditTextField(IPageHost& host, std::string& text, const TControl* control) {
  struct TTextForm : TForm {
    TTextForm(const std::string& text, const TControl* control) : TForm("Edit text") {
      TControl& memo = Memo("memText", "", "");
      memo.Value = text;
      if (control) memo.IsCode = control->IsCode, memo.Language = control->Language, memo.Script = control->Script;
    }
  } form(text, control);
  if (!host.ShowForm(form)) return false;
  text = form.Find("memText").Text();
  return true;
}

std::vector<TFilter> ParseFilter(const std::string& text) {
  std::vector<TFilter> filters;
  std::vector<std::string> parts = Text::Split(text, '|');
  if (parts.size() == 1) parts.insert(parts.begin(), "Files");
  bool hasAll = false, hasPrograms = false;
  for (size_t i = 0; i + 1 < parts.size(); i += 2) {
    TFilter filter{parts[i].substr(0, parts[i].find('(')), Text::Split(Text::Replace(parts[i + 1], " ", ""), ';')};
    filter.Caption = Text::Trim(filter.Caption);
    std::ranges::replace(filter.Patterns, "*.*", "*");
    std::erase(filter.Patterns, "");
    if (filter.Patterns.empty()) continue;
    hasAll |= filter.Patterns[0] == "*";
    hasPrograms |= std::ranges::any_of(filter.Patterns, [](const std::string& pattern) { return Text::EndsWith(pattern, ".exe"); });
    filters.push_back(std::move(filter));
  }
  auto isAll = [](const TFilter& filter) { return filter.Patterns[0] == "*"; };
  if (!hasAll) filters.push_back({"All files", {"*"}});
  if (hasPrograms) std::stable_partition(filters.begin(), filters.end(), isAll);
  return filters;
}

}  // namespace Brantex::TUIFunctions
