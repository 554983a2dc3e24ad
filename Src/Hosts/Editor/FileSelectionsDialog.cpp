#include "Hosts/Editor/FileSelectionsDialog.h"

#include "Core/Utils/Registry.h"

namespace Brantex {
namespace {

constexpr const char* kLastPath = "\\Software\\Brantex\\Stonemill\\8.0\\Options\\CDBurner\\LastPath";

void SetUp(QTreeView& view, QFileSystemModel& model) {
  model.setRootPath("/");
  view.setModel(&model);
  view.setProperty("framed", true);
  view.setRootIndex(model.index("/"));
}

}  // namespace

TFileSelectionsDialog::TFileSelectionsDialog(QWidget* parent, const TFileSelectionList& selections, const TPageView::TPlace& place)
    : QDialog(parent), FForm(selections) {
  setWindowTitle("File Selection");
  resize(900, 700);  // a small screen has room for it
  SetUp(*FTree, FFolders);
  SetUp(*FList, FFiles);
  FFolders.setFilter(QDir::AllDirs | QDir::NoDotAndDotDot | QDir::Hidden);
  FTree->setObjectName("Folders");
  FTree->setHeaderHidden(true);
  FList->setObjectName("Files");
  for (int column : {1, 2, 3}) FTree->hideColumn(column);
  FList->setRootIsDecorated(false);
  FList->setItemsExpandable(false);
  FList->setSelectionMode(QAbstractItemView::ExtendedSelection);
  FList->setColumnWidth(0, 300);
  FHidden->setChecked(true);
  auto* add = new QPushButton("Add Selected File(s)");
  add->setObjectName("AddPicked");
  add->setToolTip("With Ctrl a folder's files are added one by one, with Ctrl and Shift only its own");
  FView = new TPageView(FForm);
  FView->Place = place;
  auto* rows = FView->findChild<QTableWidget*>("lstSelections");
  rows->setAcceptDrops(true);
  rows->viewport()->installEventFilter(this);
  FList->setDragEnabled(true);
  auto* split = new QSplitter;
  split->addWidget(FTree);
  FLists->addWidget(FIcons);
  FLists->addWidget(FList);
  split->addWidget(FLists);
  split->setSizes({260, 600});
  auto* middle = new QHBoxLayout;
  middle->addWidget(add);
  middle->addWidget(MakeViews());
  middle->addWidget(FHidden, 1);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(split, 1);
  layout->addLayout(middle);
  layout->addWidget(FView);
  layout->addWidget(buttons);

  connect(FTree->selectionModel(), &QItemSelectionModel::currentChanged, this,
          [this](const QModelIndex& index) { ShowFolder(FFolders.filePath(index)); });
  connect(FList->selectionModel(), &QItemSelectionModel::currentChanged, this, [this](const QModelIndex& index) {
    FForm.Pick(FFiles.filePath(index).toStdString());
    FView->Show();
  });
  for (QAbstractItemView* view : std::initializer_list<QAbstractItemView*>{FList, FIcons}) {
    connect(view, &QAbstractItemView::doubleClicked, this, [this](const QModelIndex& index) {
      if (FFiles.isDir(index)) FTree->setCurrentIndex(FFolders.index(FFiles.filePath(index)));
    });
  }
  connect(add, &QPushButton::clicked, this, &TFileSelectionsDialog::AddPicked);
  connect(FHidden, &QCheckBox::toggled, this, [this](bool on) {
    const QDir::Filters hidden = on ? QDir::Hidden : QDir::Filters();
    FFolders.setFilter(QDir::AllDirs | QDir::NoDotAndDotDot | hidden);
    FFiles.setFilter(QDir::AllEntries | QDir::NoDotAndDotDot | hidden);
  });
  connect(buttons, &QDialogButtonBox::accepted, this, &TFileSelectionsDialog::Accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  FFiles.setFilter(QDir::AllEntries | QDir::NoDotAndDotDot | QDir::Hidden);
  std::string last;
  if (!RegGetString(HKEY_CURRENT_USER, kLastPath, last) || !QFileInfo(Q(last)).isDir()) last = QDir::homePath().toStdString();
  FTree->setCurrentIndex(FFolders.index(Q(last)));
  if (!FForm.Find("lstSelections").Rows.empty()) FForm.Select(FForm.Find("lstSelections"), {0});
  FView->Show();
}

QComboBox* TFileSelectionsDialog::MakeViews() {
  FIcons->setObjectName("Icons");
  FIcons->setModel(&FFiles);
  FIcons->setSelectionModel(FList->selectionModel());
  FIcons->setSelectionMode(QAbstractItemView::ExtendedSelection);
  FIcons->setProperty("framed", true);
  FIcons->setWrapping(true);
  FIcons->setResizeMode(QListView::Adjust);
  auto* views = new TDropDown;
  views->addItems({"Icon View", "Small Icon View", "List View", "Report View"});
  connect(views, &QComboBox::currentIndexChanged, this, [this](int index) {
    FLists->setCurrentWidget(index == 3 ? static_cast<QWidget*>(FList) : FIcons);
    FIcons->setViewMode(index == 2 ? QListView::ListMode : QListView::IconMode);
    FIcons->setIconSize(index == 0 ? QSize(40, 40) : QSize(16, 16));
    FIcons->setGridSize(index == 0 ? QSize(110, 80) : QSize());
    FIcons->setMovement(QListView::Static);
    FIcons->setDragEnabled(true);
  });
  views->setCurrentIndex(2);
  return views;
}

void TFileSelectionsDialog::Accept() {
  if (!FForm.TakeRest()) return FView->Show();
  RegSetString(HKEY_CURRENT_USER, kLastPath, FFolders.filePath(FTree->currentIndex()).toStdString());
  accept();
}

void TFileSelectionsDialog::ShowFolder(const QString& path) {
  FList->setRootIndex(FFiles.index(path));
  FIcons->setRootIndex(FFiles.index(path));
  FForm.PickOpened(path.toStdString());
  FView->Show();
}

bool TFileSelectionsDialog::eventFilter(QObject* selections, QEvent* event) {
  const auto type = event->type();
  if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return QDialog::eventFilter(selections, event);
  auto* drop = static_cast<QDropEvent*>(event);
  if (drop->source() != FList && drop->source() != FIcons) return false;
  drop->setDropAction(Qt::CopyAction);
  drop->accept();
  if (type == QEvent::Drop) AddPicked();
  return true;
}

void TFileSelectionsDialog::AddPicked() {
  std::vector<std::string> paths;
  for (const QModelIndex& index : FList->selectionModel()->selectedIndexes()) {  // the icons have only the first column
    if (index.column() == 0) paths.push_back(FFiles.filePath(index).toStdString());
  }
  const Qt::KeyboardModifiers keys = QGuiApplication::queryKeyboardModifiers();
  FForm.AddPicked(paths, !(keys & Qt::ControlModifier) ? TFileSelectionsForm::AsFolders
                         : keys & Qt::ShiftModifier    ? TFileSelectionsForm::AsOwnFilesOnly
                                                       : TFileSelectionsForm::AsFiles);
  FView->Show();
}

}  // namespace Brantex
