#include "Hosts/Editor/OptionsDialog.h"

namespace Brantex {

TOptionsDialog::TOptionsDialog(QWidget* parent, const std::string& options) : QDialog(parent) {
  setWindowTitle("Options");
  resize(820, 560);
  auto* layout = new QVBoxLayout(this);
  auto* pages = new QHBoxLayout;
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  FNames->setFixedWidth(210);
  FNames->setProperty("framed", true);
  pages->addWidget(FNames);
  pages->addWidget(FViews, 1);
  layout->addLayout(pages);
  layout->addWidget(buttons);
  auto list = OptionsService().OptionsList();
  for (int i = 0; i < list->GetCount(); ++i) AddPages(list->GetOptions(i));
  connect(FNames, &QListWidget::currentRowChanged, this, [this](int row) {
    FViews->setCurrentIndex(row);
    FPages[size_t(row)].second->Activated();
  });
  connect(buttons, &QDialogButtonBox::accepted, this, &TOptionsDialog::Store);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  const auto wanted = std::ranges::find_if(FPages, [&](const auto& page) { return page.first->GetOptionsName() == options; });
  FNames->setCurrentRow(wanted == FPages.end() ? 0 : int(wanted - FPages.begin()));
}

void TOptionsDialog::AddPages(const POptionsObject& options) {
  for (auto& page : PagesOf(*options)) {
    auto* view = new TPageView(*page);
    page->ReadOptions(*options);
    view->Show();
    auto* area = new QScrollArea;
    area->setWidgetResizable(true);
    area->setWidget(view);
    FViews->addWidget(area);
    FNames->addItem(Q(page->PageName().empty() ? options->GetOptionsName() : page->PageName()));
    FPages.emplace_back(options, std::move(page));
  }
}

void TOptionsDialog::Store() {
  try {
    for (auto& [options, page] : FPages) page->WriteOptions(*options);
    OptionsService().OptionsList()->SaveOptions(false, false);
    accept();
  } catch (const std::exception& e) {
    QMessageBox::warning(this, "Corvane", e.what());
  }
}

}  // namespace Brantex
