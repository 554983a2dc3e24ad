#include "Hosts/Editor/ListsRoom.h"

#include "Core/Project/Target.h"
#include "Forms/ProjectForms.h"

namespace Brantex {

TListsRoom::TListsRoom(TWorkspace& space) : TRoom(space) {
  auto* add = new QToolButton;
  add->setIcon(Icon("plus"));
  add->setToolTip("New action list");
  FSpace.Top->addWidget(add);
  connect(add, &QToolButton::clicked, this, &TListsRoom::AddList);
  connect(FSpace.Lists, &QTabBar::tabBarDoubleClicked, this, [this](int index) {
    if (index >= 0) EditList(FSpace.List());
  });
  connect(FSpace.Lists, &QTabBar::tabMoved, this, [this](int from, int to) { FSpace.Document->MoveList(from, to); });
  FSpace.Lists->OnDrop = [this] { FSpace.Changed(FSpace.ChosenID()); };
  connect(FSpace.Lists, &QTabBar::customContextMenuRequested, this, &TListsRoom::ShowListMenu);
}

void TListsRoom::AddList() {
  const QString name = AskForText(&FSpace.Window, "New action list", "Name").value_or("");
  if (name.isEmpty() || !FSpace.Change([&] { FSpace.Document->AddList(name.toStdString()); })) return;
  FSpace.ShowProject({});
  FSpace.Lists->setCurrentIndex(FSpace.Lists->count() - 1);
  FSpace.Tree->setFocus();
}

void TListsRoom::ShowListMenu(const QPoint& place) {
  const int index = FSpace.Lists->tabAt(place);
  if (index < 0) return;
  FSpace.Lists->setCurrentIndex(index);
  PTarget list = FSpace.List();
  QMenu menu;
  const QAction* settings = menu.addAction("Settings…");
  menu.addAction("Move left", this, [this] { MoveList(-1); })->setEnabled(index > 1);  // Default is always the first
  menu.addAction("Move right", this, [this] { MoveList(1); })->setEnabled(index > 0 && index + 1 < FSpace.Lists->count());
  QAction* remove = menu.addAction("Delete");
  remove->setEnabled(list != FSpace.Document->Project()->GetActionLists()->GetStartActionList());
  const QAction* chosen = menu.exec(FSpace.Lists->mapToGlobal(place));
  if (chosen == settings) EditList(list);
  if (chosen == remove && remove->isEnabled()) {
    FSpace.Change([&] { FSpace.Document->RemoveList(list); });
    FSpace.ShowProject({});
  }
}

void TListsRoom::MoveList(int by) {
  const int index = FSpace.Lists->currentIndex();
  FSpace.Lists->moveTab(index, index + by);
  FSpace.Lists->OnDrop();
}

void TListsRoom::EditList(const PTarget& list) {
  TListForm form(list, FSpace.Document->Lists());
  if (!FSpace.Edit(form)) return;
  std::vector<std::string> left;
  FSpace.Change([&] { left = form.Store(); });
  FSpace.ShowProject(FSpace.ChosenID());
  FSpace.ShowLeft(left);
}

}  // namespace Brantex
