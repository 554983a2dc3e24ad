#pragma once
#include "Core/Options/Service.h"
#include "Forms/GeneralPages.h"
#include "Hosts/Editor/PageView.h"

namespace Brantex {

// The settings that belong to no project. OK stores what was changed.
class TOptionsDialog : public QDialog {
 public:
  explicit TOptionsDialog(QWidget* parent, const std::string& options = {});  // which are shown first, by their name

 private:
  void AddPages(const POptionsObject& options);
  void Store();

  std::vector<std::pair<POptionsObject, std::unique_ptr<TOptionPage>>> FPages;
  QListWidget* FNames = new QListWidget;
  QStackedWidget* FViews = new QStackedWidget;
};

}  // namespace Brantex
