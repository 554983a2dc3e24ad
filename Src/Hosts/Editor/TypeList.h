#pragma once
#include "Core/Actions/Base.h"
#include "Core/Packages/ActionService.h"
#include "Hosts/Editor/Look.h"

namespace Brantex {

const TMwActionTypeData* TypeOf(const TMwAction& action);  // null when its package is gone
QIcon IconOf(const TMwAction& action);

// All action types by category, and a field that finds one by what it is called or does.
class TTypeList : public QWidget {
 public:
  TTypeList();
  std::function<void(const TMwActionTypeData& type, bool inside)> OnAdd;  // inside the chosen action, not behind it
  std::function<void()> OnLeave;

  void Begin(const QString& text);           // a search, with its first letters
  void Fill();                               // with the types that there are now
  const TMwActionTypeData* Current() const;  // null when a category is chosen

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void ShowAll();
  void ShowFound(const QString& search);
  QLineEdit* FSearch = new QLineEdit;
  TRowTree* FTree = new TRowTree(14);
};

}  // namespace Brantex
