#pragma once
#include "Forms/PropertyPage.h"
#include "Forms/UIFunctions.h"

namespace Brantex {

// A page with lists to which files, folders and other texts can be added, each with its own buttons. The property is a list of lines, or a text
// that parts them by commas.
class TEntryListsFrame : public TPropertyPage {
 public:
  struct TEntries {
    std::string Name, Caption, Property;
    std::string Files = {};                                            // the filter of the file dialog; empty: no files
    std::string Folders = {};                                          // the title of the folder dialog; empty: no folders
    std::string OtherTitle = {}, OtherPrompt = {}, OtherText = "*.*";  // empty: nothing else
    std::string Special = {}, SpecialEntry = {};                       // one more item of the menu, and what it adds
    int Most = 0;                                                      // entries; 0: any number
  };
  void ReadActionData(TMwAction& action) override {
    TPropertyPage::ReadActionData(action);
    for (const TList& list : FLists) {
      TStrings entries;
      if (const TProperty* property = PropertyOf(list); property->Type.Kind == TValueKind::Strings)
        entries.Lines() = property->Get(action).ToObject<TStrings>()->Lines();
      else entries.SetCommaText(GetText(action, list.Setup.Property));
      list.Entries->Rows.clear();
      for (const std::string& entry : entries.Lines()) list.Entries->Rows.push_back({entry});
      list.Entries->SetUnchanged();
    }
    Rules(nullptr);
  }
  void WriteActionData(TMwAction& action) override {
    for (const TList& list : FLists) {
      if (!list.Entries->IsChanged()) continue;
      TStrings entries;
      for (const auto& row : list.Entries->Rows) entries.Add(row[0]);
      if (const TProperty* property = PropertyOf(list); property->Type.Kind == TValueKind::Strings)
        property->Get(action).ToObject<TStrings>()->Lines() = entries.Lines();
      else SetText(action, list.Setup.Property, entries.GetCommaText());
    }
    TPropertyPage::WriteActionData(action);
  }
  void Press(TControl& button) override {
    for (const TList& list : FLists) {
      if (&button == list.Add) AddEntry(list);
      if (&button == list.Edit) EditEntry(list);
      if (&button == list.Delete) DeleteSelected(*list.Entries);
    }
    TPropertyPage::Press(button);
  }
  void Open(TControl& table) override {
    for (const TList& list : FLists) {
      if (&table == list.Entries) EditEntry(list);
    }
  }

 protected:
  using TPropertyPage::TPropertyPage;
  void Entries(TEntries setup) {
    if (!setup.Caption.empty()) Heading(setup.Caption);
    TControl& entries = List(setup.Name, "", "");
    const std::string suffix = setup.Name.substr(3);
    FLists.push_back({setup, &entries, &Button("btnAdd" + suffix, "Add"), &Button("btnEdit" + suffix, "Edit..."),
                      &Button("btnDelete" + suffix, "Delete")});
    FLists.back().Edit->IsBeside = FLists.back().Delete->IsBeside = true;
  }
  void Rules(const TControl*) override {
    for (const TList& list : FLists) {
      list.Add->Enabled = !list.Setup.Most || int(list.Entries->Rows.size()) < list.Setup.Most;
      list.Edit->Enabled = list.Entries->Selected.size() == 1;
      list.Delete->Enabled = !list.Entries->Selected.empty();
    }
  }

 private:
  struct TList {
    TEntries Setup;
    TControl *Entries, *Add, *Edit, *Delete;
  };
  const TProperty* PropertyOf(const TList& list) const { return FAction->ClassType().FindProperty(list.Setup.Property); }

  void AddEntry(const TList& list) {
    const TEntries& setup = list.Setup;
    std::vector<std::string> menu;
    for (const auto& [item, isThere] : {std::pair<std::string, bool>("Files...", !setup.Files.empty()),
                                        {"Folder...", !setup.Folders.empty()},
                                        {"Other...", !setup.OtherTitle.empty()},
                                        {setup.Special, !setup.Special.empty()}}) {
      if (isThere) menu.push_back(item);
    }
    const int choice = menu.size() == 1 ? 0 : Host().Choose(menu);
    if (choice < 0) return;
    std::string entry;
    if (menu[size_t(choice)] == "Files...") {
      for (const std::string& file : TUIFunctions::BrowseForFiles(Host(), {}, setup.Files, "Select File")) Append(list, file);
    } else if (menu[size_t(choice)] == "Folder...") {
      if (TUIFunctions::BrowseForDirectory(Host(), entry, setup.Folders)) Append(list, entry);
    } else if (menu[size_t(choice)] == "Other...") {
      entry = setup.OtherText;
      if (Host().AskText(setup.OtherTitle, setup.OtherPrompt, entry)) Append(list, entry);
    } else {
      Append(list, setup.SpecialEntry);
    }
  }
  // An emptied entry is gone, one that is there already isn't taken twice.
  void EditEntry(const TList& list) {
    if (list.Entries->Selected.empty()) return;
    const size_t row = size_t(list.Entries->Selected[0]);
    std::string entry = list.Entries->Rows[row][0];
    if (!Host().AskText("Edit value", "New value:", entry) || entry == list.Entries->Rows[row][0]) return;
    TRows rows = list.Entries->Rows;
    if (entry.empty() || Has(list, entry)) rows.erase(rows.begin() + long(row));
    else rows[row] = {entry};
    if (rows.size() < list.Entries->Rows.size()) list.Entries->Selected.clear();
    ChangeRows(*list.Entries, rows);
  }
  bool Has(const TList& list, const std::string& entry) const {
    return std::ranges::find(list.Entries->Rows, std::vector{entry}) != list.Entries->Rows.end();
  }
  void Append(const TList& list, const std::string& entry) {
    if (entry.empty() || Has(list, entry)) return;
    TRows rows = list.Entries->Rows;
    rows.push_back({entry});
    list.Entries->Selected = {int(rows.size()) - 1};
    ChangeRows(*list.Entries, rows);
  }

  std::deque<TList> FLists;
};

}  // namespace Brantex
