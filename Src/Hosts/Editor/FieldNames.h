#pragma once
#include "Core/Completion/Names.h"
#include "Hosts/Editor/Look.h"

namespace Brantex {

class TNameWindow;

// The names that fit where somebody writes: one way for all fields. The list opens behind a "%" and the like, or when it is asked for. It
// never takes the keys from its field; Tab and Enter take a name only when one is marked, as soon as more than a letter of it stands there.
class TFieldNames : public QObject {
 public:
  using TPlace = std::function<std::optional<TNameQuestion>()>;  // for which project, action and script somebody writes; none: no names fit
  TFieldNames(QWidget& field, TPlace place);                     // a line, a memo or a list to write in, with which it goes
  ~TFieldNames() override;
  void Ask();
  static void AskInField();  // that has the keys

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  QString Text() const;
  int Cursor() const;
  std::pair<int, int> Selection() const;                          // where it begins and ends
  QRect CursorPlace() const;                                      // on the screen
  void Replace(int from, int to, const QString& text, int back);  // back: where the cursor then belongs, before the end
  TOfferedNames Answer(bool isAskedFor) const;

  void Changed();
  void LookSoon();
  void Look();  // what fits now
  void Show(const TOfferedNames& answer);
  bool IsMeant(const TOfferedNames& answer) const;
  void Place();
  void Close();
  bool TakesKey(const QKeyEvent& key);
  bool StandsThere(int row) const;
  void Press(int key);
  void Take(int row);
  bool IsClosedBy(const QKeyEvent& key) const;

  QWidget& FField;
  QLineEdit* FLine;
  QPlainTextEdit* FMemo;
  TPlace FPlace;
  QPointer<TNameWindow> FWindow;  // while there is something to show
  QPointer<QLabel> FCall;         // the parameters of a call that is being written
  QTimer FFollow;                 // the field moves with its page and its window
  QString FText;                  // as it was looked at
  QString FBeforeTaken;           // what a step back brings back
  qsizetype FLength = 0;          // of the text to which the next letter comes
  int FCursor = 0, FFrom = -1, FTo = 0, FLeft = 0, FCallLeft = 0;
  int FAsked = 0;              // where somebody has asked for a name
  int FApart = -1;             // the same, right behind letters that don't belong to it
  qsizetype FBehindCall = -1;  // how much text follows the ")" that came with a name
  bool FIsAskedFor = false, FBegins = false, FIsDue = false;
};

// Cells of texts in which names may stand.
class TNamesDelegate : public TWholeCellDelegate {
 public:
  TNamesDelegate(QObject* parent, TFieldNames::TPlace place) : TWholeCellDelegate(parent), FPlace(std::move(place)) {}
  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    QWidget* editor = TWholeCellDelegate::createEditor(parent, option, index);
    new TFieldNames(*editor, FPlace);
    return editor;
  }

 private:
  TFieldNames::TPlace FPlace;
};

}  // namespace Brantex
