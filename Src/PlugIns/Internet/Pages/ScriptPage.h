#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// The steps of an action's script as a table. A dialog edits a step; the box in the last column switches it off and on.
template <class TItem>
class TScriptPage : public TPropertyPage {
 public:
  void ReadActionData(TMwAction& action) override {
    FAction = &action;
    ShowItems();
    TPropertyPage::ReadActionData(action);
  }
  void Press(TControl& button) override {
    const size_t row = FTable.Selected.empty() ? 0 : size_t(FTable.Selected[0]);
    if (button.Name == "actNew") return AddItem();
    if (FTable.Selected.empty()) return;
    if (button.Name == "actEdit") return EditChosen();
    if (button.Name == "actDelete") {
      for (auto i = FTable.Selected.rbegin(); i != FTable.Selected.rend(); ++i) Items().erase(Items().begin() + *i);
      FTable.Selected.clear();
    } else {
      const size_t other = button.Name == "actMoveUp" ? row - 1 : row + 1;
      std::swap(Items()[row], Items()[other]);
      FTable.Selected = {int(other)};
    }
    ShowItems();
  }
  void Open(TControl&) override { EditChosen(); }

 protected:
  using PItem = std::shared_ptr<TItem>;
  explicit TScriptPage(std::vector<std::string> columns) : TPropertyPage("Script"), FTable(Grid("grdItems", "", {})) {
    for (std::string& caption : columns) FTable.Columns.push_back({.Caption = std::move(caption), .IsFixed = true});
    FTable.Columns.push_back({.Caption = "Enabled", .IsCheck = true});
    Button("actNew", "New");
    Button("actEdit", "Edit");
    Button("actDelete", "Delete");
    Button("actMoveUp", "Up");
    Button("actMoveDown", "Down");
  }
  virtual std::vector<PItem>& Items() = 0;                          // the action's own
  virtual std::vector<std::string> CellsOf(const TItem& item) = 0;  // without the last one
  virtual PItem NewItem() = 0;                                      // null: the user has changed his mind
  virtual bool EditItem(TItem& item) = 0;                           // the same, by false

  void Rules(const TControl* changed) override {
    for (size_t i = 0; changed == &FTable && i < Items().size(); ++i) Items()[i]->Enabled = FTable.Rows[i].back() == "1";
    const int row = FTable.Selected.size() == 1 ? FTable.Selected[0] : -1;
    Find("actEdit").Enabled = row >= 0;
    Find("actDelete").Enabled = !FTable.Selected.empty();
    Find("actMoveUp").Enabled = row > 0;
    Find("actMoveDown").Enabled = row >= 0 && row + 1 < int(Items().size());
  }

 private:
  void AddItem() {
    const PItem item = NewItem();
    if (!item || !EditItem(*item)) return;
    Items().push_back(item);
    FTable.Selected = {int(Items().size()) - 1};
    ShowItems();
  }
  void EditChosen() {
    if (FTable.Selected.size() == 1 && EditItem(*Items()[size_t(FTable.Selected[0])])) ShowItems();
  }
  void ShowItems() {
    TRows rows;
    for (const PItem& item : Items()) {
      rows.push_back(CellsOf(*item));
      rows.back().push_back(item->Enabled ? "1" : "");
    }
    ChangeRows(FTable, rows);
  }

  TControl& FTable;
};

}  // namespace Brantex
