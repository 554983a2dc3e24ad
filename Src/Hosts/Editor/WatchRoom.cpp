#include "Hosts/Editor/WatchRoom.h"

#include "Hosts/Editor/FieldNames.h"

namespace Brantex {
namespace {

constexpr qsizetype kMostShown = 100000;  // a whole file would stop the window at each step

struct TReadOnly : QStyledItemDelegate {
  using QStyledItemDelegate::QStyledItemDelegate;
  QWidget* createEditor(QWidget*, const QStyleOptionViewItem&, const QModelIndex&) const override { return nullptr; }
};

}  // namespace

TWatchRoom::TWatchRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Left->Add(FTable, 200);
  FTable->hide();
  FTable->setObjectName("Watches");
  FTable->setItemDelegate(new TNamesDelegate(FTable, [this]() -> std::optional<TNameQuestion> {
    if (!FSpace.HaltedAt) return std::nullopt;
    return TNameQuestion{.Project = FSpace.HaltedAt->GetProject(), .Action = FSpace.HaltedAt};
  }));
  FTable->setItemDelegateForColumn(1, new TReadOnly(FTable));
  FTable->installEventFilter(this);
  connect(FTable, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* item) {
    if (item->text(0).isEmpty()) FTable->editItem(item, 0);
  });
  connect(FTable, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
    const int row = FTable->indexOfTopLevelItem(item);
    const QString text = item->text(0).trimmed();
    QTimer::singleShot(0, this, [this, row, text] { Take(row, text); });  // the cell's editor is closed first
  });
}

bool TWatchRoom::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Delete) return false;
  Take(FTable->indexOfTopLevelItem(FTable->currentItem()), {});
  return true;
}

void TWatchRoom::ShowVariables() {
  FTable->setVisible(FSpace.HaltedAt != nullptr);
  if (!FTable->isAncestorOf(QApplication::focusWidget()) || FTable->hasFocus()) Show();  // not while somebody writes there
}

void TWatchRoom::Show() {
  QSignalBlocker quiet(FTable);
  const int row = FTable->indexOfTopLevelItem(FTable->currentItem());
  FTable->clear();
  for (const std::string& text : FSpace.Document->Watches()) AddRow(Q(text));
  AddRow({});
  FTable->FitColumns();
  FTable->setCurrentItem(FTable->topLevelItem(row));
}

void TWatchRoom::AddRow(const QString& text) {
  auto* item = new QTreeWidgetItem(FTable, {text});
  item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable);
  if (text.isEmpty()) return item->setIcon(0, Icon("plus", kFaint));
  if (!FSpace.HaltedAt) return;
  QString value;
  try {
    value = Q(FSpace.HaltedAt->ExpandToShow(text.toStdString(), true));
  } catch (const std::exception& e) {
    value = Q(FSpace.HaltedAt->MaskPasswords(e.what()));
    item->setForeground(1, Colour(kBad));
  }
  if (value.size() > kMostShown) value = value.left(kMostShown) + "…";
  item->setText(1, value.simplified());
  item->setToolTip(1, value);
}

void TWatchRoom::Take(int row, const QString& text) {
  std::vector<std::string> watches = FSpace.Document->Watches();
  if (row < 0 || (row >= int(watches.size()) && text.isEmpty())) return;
  const bool isName = FSpace.HaltedAt && FSpace.HaltedAt->GetVariableNameSpace()->IsVariableDefined(text.toStdString());
  const std::string watch = isName ? "%" + text.toStdString() + "%" : text.toStdString();  // who types a name means its value
  if (text.isEmpty()) watches.erase(watches.begin() + row);
  else if (row < int(watches.size())) watches[size_t(row)] = watch;
  else watches.push_back(watch);
  FSpace.Document->SetWatches(std::move(watches));
  Show();
}

}  // namespace Brantex
