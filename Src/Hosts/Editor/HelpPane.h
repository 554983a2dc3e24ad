#pragma once
#include "Core/Actions/Base.h"
#include "Core/Help/Help.h"
#include "Hosts/Editor/Look.h"

namespace Brantex {

// Help beside the work. It follows the chosen action and the field in which somebody writes, until he turns to something else in it.
class THelpPane : public QDockWidget {
 public:
  explicit THelpPane(const QMenuBar& menus);  // whose keys it lists
  void Open();                                // with all about the action
  void Open(const std::string& topic);
  void ShowAction(const PAction& action);  // null: none is chosen

 protected:
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void showEvent(QShowEvent* event) override;

 private:
  THelp Keys() const;
  void Choose(const QString& topic);
  void Fill();  // anew, with what is chosen
  void FollowLink(const QUrl& link);
  void Find(bool isNext);

  const QMenuBar& FMenus;
  PAction FAction;
  THelp FHelp;
  QString FField;  // the name of its setting in a project
  TDropDown* FTopics = new TDropDown;
  QLineEdit* FSearch = new QLineEdit;
  QTextBrowser* FText = new QTextBrowser;
};

}  // namespace Brantex
