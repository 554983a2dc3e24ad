#pragma once
#include <QtWidgets>

namespace Brantex {

// Where somebody is writing, to go on there. A cell's own field goes when it is left, and in the table itself a letter would begin it anew.
class TWritingPlace {
 public:
  explicit TWritingPlace(QWidget* field) : FField(field) {
    for (QWidget* around = field; around; around = around->parentWidget()) {
      if (around != field && qobject_cast<QAbstractItemView*>(around))
        FField = around, FCursor = LineOf(field) ? LineOf(field)->cursorPosition() : -1;
    }
  }
  void GoOn() const {
    if (!FField || !FField->isVisible()) return;
    FField->setFocus();
    if (FCursor < 0) return;
    auto* cells = static_cast<QAbstractItemView*>(FField.data());
    cells->edit(cells->currentIndex());
    if (QLineEdit* line = LineOf(QApplication::focusWidget())) line->setCursorPosition(FCursor);
  }
  static QLineEdit* LineOf(QWidget* field) {  // also that of a list or a number
    auto* line = qobject_cast<QLineEdit*>(field);
    return line || !field ? line : field->findChild<QLineEdit*>();
  }

 private:
  QPointer<QWidget> FField;
  int FCursor = -1;  // in the current cell of that table
};

}  // namespace Brantex
