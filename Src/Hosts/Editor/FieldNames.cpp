#include "Hosts/Editor/FieldNames.h"

#include <algorithm>

#include "Core/Options/General.h"

namespace Brantex {
namespace {

constexpr int kMostRows = 10, kWidest = 560, kNarrowest = 280;

QIcon IconOf(TNameKind kind) {
  using enum TNameKind;
  switch (kind) {
    case GroupVariable:
    case Parameter:
    case ProjectVariable: return Icon("code-braces", kData);
    case FileSet: return Icon("file-multiple", kFiles);
    case PropertySet: return Icon("table-edit", kData);
    case SystemVariable:
    case EnvironmentVariable: return Icon("code-braces", kSystem);
    case Function:
    case Method: return Icon("play", kAccent);
    case Constant: return Icon("tag-text-outline", kFaint);
    case Object: return Icon("puzzle", kOther);
    case Property: return Icon("ruler", kOther);
  }
  return {};
}

// There may be thousands of names, of which only those in view are asked for.
struct TNameModel : QAbstractListModel {
  std::vector<TOfferedName> Names;
  void Take(const std::vector<TOfferedName>& names) {
    beginResetModel();
    Names = names;
    endResetModel();
  }
  int rowCount(const QModelIndex&) const override { return int(Names.size()); }
  QVariant data(const QModelIndex& index, int role) const override {
    const TOfferedName& name = Names[size_t(index.row())];
    if (role == Qt::DisplayRole) return Q(name.Name);
    if (role == kDetail) return Q(name.Detail).left(300).simplified();
    return role == Qt::DecorationRole ? IconOf(name.Kind) : QVariant();
  }
};

constexpr Qt::WindowFlags kBesideField = Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus;

template <class T>
void SetBeside(T& window) {
  window.setAttribute(Qt::WA_ShowWithoutActivating);
  window.setProperty("popup", true);
}

template <class T>
void Remove(QPointer<T>& window) {  // perhaps while it tells of a click
  if (!window) return;
  window->hide();
  window->deleteLater();
  window = nullptr;
}

// "Name(First, Second)" with the one in bold type that is being written.
QString CallAsHtml(const QString& call, int argument) {
  const qsizetype open = call.indexOf('('), close = call.lastIndexOf(')');
  if (open < 0 || close < open) return call.toHtmlEscaped();
  QStringList parts = call.mid(open + 1, close - open - 1).split(", ");
  for (QString& part : parts) part = part.toHtmlEscaped();
  if (argument >= 0 && !parts.isEmpty()) {
    QString& part = parts[std::min<qsizetype>(argument, parts.size() - 1)];  // the last one may stand for several
    part = "<b>" + part + "</b>";
  }
  return call.left(open + 1).toHtmlEscaped() + parts.join(", ") + call.mid(close).toHtmlEscaped();
}

}  // namespace

class TNameWindow : public QFrame {
 public:
  explicit TNameWindow(QWidget* field) : QFrame(field, kBesideField) {
    SetBeside(*this);
    setObjectName("Names");
    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->setSpacing(4);
    Rows->setModel(&Model);
    Rows->setItemDelegate(NewRowDelegate(Rows));
    Rows->setUniformItemSizes(true);
    Rows->setMouseTracking(true);
    Rows->setFocusPolicy(Qt::NoFocus);
    Rows->setFrameShape(NoFrame);
    Rows->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    Help->setContentsMargins(6, 0, 6, 2);
    Help->setAlignment(Qt::AlignTop);
    layout->addWidget(Rows);
    layout->addWidget(Help);
    connect(Rows->selectionModel(), &QItemSelectionModel::currentChanged, this, &TNameWindow::ShowHelp);
  }
  int Row() const { return Rows->currentIndex().row(); }
  void Choose(int row) {
    Rows->setCurrentIndex(Model.index(row));
    ShowHelp();
  }
  // The chosen name stays chosen while it is there; else only a list that is meant has one.
  void Show(const std::vector<TOfferedName>& names, bool isMeant) {
    const std::string chosen = Row() < 0 ? std::string() : Model.Names[size_t(Row())].Name;
    Model.Take(names);
    const auto same = std::ranges::find(Model.Names, chosen, &TOfferedName::Name);
    const bool isThere = WasMovedIn && same != Model.Names.end();
    WasMovedIn = isThere;
    Rows->setVisible(!names.empty());
    Fit();
    Choose(isThere ? int(same - Model.Names.begin()) : isMeant && !names.empty() ? 0 : -1);
  }
  void Move(int key) {
    const int count = int(Model.Names.size()), row = Row();
    const int by = key == Qt::Key_Up ? -1 : key == Qt::Key_Down ? 1 : key == Qt::Key_PageUp ? -kMostRows : kMostRows;
    const bool isOne = std::abs(by) == 1;
    WasMovedIn = true;
    Choose(row < 0 && by < 0 ? count - 1 : isOne ? (row + by + count) % count : std::clamp(row + by, 0, count - 1));
  }

  TNameModel Model;
  QListView* Rows = new QListView;
  QLabel* Help = Label({}, "faint");
  bool WasMovedIn = false;

 private:
  void ShowHelp() {
    const QString help = Row() < 0 ? QString() : Q(Model.Names[size_t(Row())].Help);
    Help->setText(Model.Names.empty() ? "No name fits here" : Row() < 0 ? "Down chooses one" : help);
  }
  void Fit() {
    const QFontMetrics metrics(font());
    int width = kNarrowest, lines = metrics.height();
    for (size_t i = 0; i < std::min<size_t>(Model.Names.size(), 200); ++i) {
      const TOfferedName& name = Model.Names[i];
      width = std::max(width, metrics.horizontalAdvance(Q(name.Name + "  " + Text::SubString(name.Detail, 1, 40))) + 60);
    }
    width = std::min(width, kWidest);
    for (size_t i = 0; i < std::min<size_t>(Model.Names.size(), 200); ++i) {
      const QRect needed = metrics.boundingRect(QRect(0, 0, width - 24, 1000), Qt::TextWordWrap, Q(Model.Names[i].Help));
      lines = std::clamp(needed.height(), lines, 4 * metrics.height());
    }
    const int row = metrics.height() + 10, rows = std::min(int(Model.Names.size()), kMostRows);
    Rows->setFixedHeight(rows * row + 2);
    Help->setFixedSize(width, lines + 4);
    layout()->activate();  // it is about to get its place
  }
};

TFieldNames::TFieldNames(QWidget& field, TPlace place) : QObject(&field), FField(field), FPlace(std::move(place)) {
  auto* list = qobject_cast<QComboBox*>(&field);
  FLine = list ? list->lineEdit() : qobject_cast<QLineEdit*>(&field);
  FMemo = qobject_cast<QPlainTextEdit*>(&field);
  if (FLine) {
    connect(FLine, &QLineEdit::textEdited, this, &TFieldNames::Changed);
    connect(FLine, &QLineEdit::cursorPositionChanged, this, &TFieldNames::LookSoon);
  } else {
    connect(FMemo, &QPlainTextEdit::textChanged, this, &TFieldNames::Changed);
    connect(FMemo, &QPlainTextEdit::cursorPositionChanged, this, &TFieldNames::LookSoon);
  }
  connect(&FFollow, &QTimer::timeout, this, &TFieldNames::Place);
  field.installEventFilter(this);
}

TFieldNames::~TFieldNames() = default;

// ---- The field -------------------------------------------------------------------------------------------------------------------------

QString TFieldNames::Text() const { return FLine ? FLine->text() : TextOf(*FMemo); }
int TFieldNames::Cursor() const { return FLine ? FLine->cursorPosition() : FMemo->textCursor().position(); }

std::pair<int, int> TFieldNames::Selection() const {
  if (FMemo) return {FMemo->textCursor().selectionStart(), FMemo->textCursor().selectionEnd()};
  return FLine->hasSelectedText() ? std::pair(FLine->selectionStart(), FLine->selectionEnd()) : std::pair(Cursor(), Cursor());
}

QRect TFieldNames::CursorPlace() const {
  const QRect place = FMemo ? FMemo->cursorRect() : FLine->inputMethodQuery(Qt::ImCursorRectangle).toRect();
  const QWidget* ground = FMemo ? FMemo->viewport() : FLine;
  return {ground->mapToGlobal(place.topLeft()), place.size()};
}

// One step for Ctrl+Z.
void TFieldNames::Replace(int from, int to, const QString& text, int back) {
  if (FMemo) {
    QTextCursor cursor = FMemo->textCursor();
    cursor.beginEditBlock();
    cursor.setPosition(from);
    cursor.setPosition(to, QTextCursor::KeepAnchor);
    cursor.insertText(text);
    cursor.endEditBlock();
    FMemo->document()->setModified(false);  // else what is typed next joins this step
    cursor.setPosition(from + int(text.size()) - back);
    return FMemo->setTextCursor(cursor);
  }
  const QString before = FLine->text(), old = before.mid(from, to - from);
  const auto same = int(std::ranges::mismatch(old, text).in1 - old.begin());
  auto beginStep = [this](int cursor) {  // a line joins what is written without a move in between
    FLine->end(false), FLine->home(false);
    FLine->setCursorPosition(cursor);
  };
  beginStep(from + same);
  if (same < old.size()) FLine->setSelection(from + same, int(old.size()) - same), FBeforeTaken = before;
  FLine->insert(text.mid(same));
  beginStep(from + int(text.size()) - back);
}

TOfferedNames TFieldNames::Answer(bool isAskedFor) const {
  std::optional<TNameQuestion> question = FPlace();
  if (!question) return {};
  const auto [from, to] = Selection();  // what is selected will be replaced
  QString text = Text().remove(from, to - from);
  const size_t apart = isAskedFor && FApart >= 0 && FApart <= from;  // a sign between the name and what stood before it
  if (apart) text.insert(FApart, ' ');
  question->Text = text.toStdString();
  question->Cursor = size_t(from) + apart;
  question->IsAskedFor = isAskedFor;
  TOfferedNames answer = OfferNames(*question);
  answer.From -= apart, answer.To -= apart;
  return answer;
}

// ---- What fits -------------------------------------------------------------------------------------------------------------------------

// Also an input method writes, and a list below the field keeps its keys: only the text says that a letter was typed.
void TFieldNames::Changed() {
  const QString text = Text();
  if (!FBeforeTaken.isEmpty() && text == FBeforeTaken) FLine->deselect();  // a step back selects: the next letter would take its place
  const int cursor = Cursor();
  const bool isTyped = text.size() == FLength + 1 && cursor > 0;
  FLength = text.size();
  const auto options = VariableOptions();
  const bool opensByItself = !options || options->EnableVariableSense;
  if (isTyped && opensByItself && FField.hasFocus() && QStringView(u"%(.,").contains(text[cursor - 1])) FBegins = true;
  LookSoon();
}

void TFieldNames::LookSoon() {
  if ((!FBegins && !FWindow && !FCall) || std::exchange(FIsDue, true)) return;
  QTimer::singleShot(0, this, &TFieldNames::Look);
}

void TFieldNames::Ask() {
  if (!FPlace()) return;
  if (!FField.hasFocus()) {
    FField.setFocus(Qt::OtherFocusReason);
    FMemo ? FMemo->moveCursor(QTextCursor::End) : FLine->end(false);
  }
  FText = Text(), FCursor = Cursor();
  FApart = FFrom = -1;
  const TOfferedNames answer = Answer(FIsAskedFor = true);
  const int from = FAsked = Selection().first;
  if (int(answer.From) == from && from > 0 && (FText[from - 1].isLetterOrNumber() || FText[from - 1] == '_')) FApart = from;
  Show(answer);
}

void TFieldNames::AskInField() {
  const QWidget* field = QApplication::focusWidget();
  for (QObject* child : field ? field->children() : QObjectList()) {
    if (auto* names = dynamic_cast<TFieldNames*>(child)) names->Ask();
  }
}

void TFieldNames::Look() {
  if (!std::exchange(FIsDue, false)) return;
  const bool begins = std::exchange(FBegins, false);
  const QString text = Text();
  const bool isWritten = begins || text != FText;  // the same sign may have been taken back before
  if (!isWritten && Cursor() == FCursor) return;
  FText = text, FCursor = Cursor();
  TOfferedNames answer = Answer(FIsAskedFor);
  if (FIsAskedFor && FApart < 0 && FFrom<FAsked&& int(answer.From)> FAsked) {
    FApart = FAsked;  // perhaps what stood there was no beginning of the name
    if (const TOfferedNames behind = Answer(true); int(behind.From) == FAsked) answer = behind, FFrom = FAsked;
  }
  const bool isOther = int(answer.From) != FFrom;
  if (isOther && std::exchange(FIsAskedFor, false)) answer = Answer(false);  // what was asked for stood elsewhere
  const QString piece = text.mid(qsizetype(answer.From), qsizetype(answer.To - answer.From));
  const auto goesOn = [&](const TOfferedName& name) { return Q(name.Name).startsWith(piece, Qt::CaseInsensitive); };
  const bool isWhole = !answer.Names.empty() && Q(answer.Names[0].Name).compare(piece, Qt::CaseInsensitive) == 0 &&
                       (answer.Names.size() == 1 || !goesOn(answer.Names[1])) && !IsMeant(answer) &&
                       (!FIsAskedFor || Q(answer.Names[0].Insert) == piece);
  if (!isWritten || (isOther && !begins) || (!FWindow && !begins) || isWhole) answer.Names.clear();
  if (answer.Names.empty()) FIsAskedFor = false;  // else nothing would be said to fit
  Show(answer);
}

// "%PROJ" is the beginning of a name, also for those who haven't looked at the list; "%H" may be one of `date`.
bool TFieldNames::IsMeant(const TOfferedNames& answer) const {
  if (answer.Names.empty() || answer.From == 0 || FText[qsizetype(answer.From) - 1] != '%') return false;
  const TOfferedName& first = answer.Names[0];
  const QString begun = FText.mid(qsizetype(answer.From), FCursor - qsizetype(answer.From));
  return begun.size() > 1 && first.Insert.ends_with('%') && Q(first.Name).startsWith(begun, Qt::CaseInsensitive);
}

void TFieldNames::Show(const TOfferedNames& answer) {
  const bool hasNames = !answer.Names.empty() || FIsAskedFor, hasCall = !answer.Call.empty();
  if (!hasNames) Remove(FWindow);
  if (!hasCall) Remove(FCall);
  if (!hasNames && !hasCall) return Close();
  const int left = FField.mapFromGlobal(CursorPlace().topLeft()).x();
  if (!FWindow || int(answer.From) != FFrom) FLeft = left;
  FFrom = int(answer.From), FTo = int(answer.To);
  if (hasNames && !FWindow) {
    FWindow = new TNameWindow(&FField);
    connect(FWindow->Rows, &QListView::clicked, this, [this](const QModelIndex& index) { Take(index.row()); });
  }
  if (hasNames) FWindow->Show(answer.Names, FIsAskedFor || IsMeant(answer));
  if (hasCall && !FCall) {
    FCall = new QLabel(&FField, kBesideField);
    FCall->setObjectName("Call");
    FCall->setTextFormat(Qt::RichText);
    SetBeside(*FCall);
    FCallLeft = left;
  }
  if (hasCall) {
    FCall->setText(CallAsHtml(Q(answer.Call), answer.Argument) +
                   (answer.CallHelp.empty() ? "" : "<br>" + Q(answer.CallHelp).toHtmlEscaped()));
    FCall->setWordWrap(false);
    const int width = std::min(FCall->sizeHint().width(), kWidest);
    FCall->setWordWrap(true);
    FCall->setFixedSize(width, FCall->heightForWidth(width));
  }
  Place();
  if (FWindow) FWindow->show();
  if (FCall) FCall->show();
  FFollow.start(50);
}

void TFieldNames::Close() {
  Remove(FWindow);
  Remove(FCall);
  FFollow.stop();
  FIsAskedFor = FBegins = false;
  FFrom = -1;
}

// Names stand below the cursor and a call above it, or the other way round where the screen ends.
void TFieldNames::Place() {
  if (FField.visibleRegion().isEmpty()) return Close();
  const QRect cursor = CursorPlace();
  const QScreen* at = QGuiApplication::screenAt(cursor.center());
  const QRect screen = (at ? at : FField.screen())->availableGeometry();
  auto move = [&](QWidget& window, int left, bool isBelow) {
    const int x = std::clamp(left, screen.left(), std::max(screen.right() - window.width(), screen.left()));
    const int y = isBelow ? cursor.bottom() + 4 : cursor.top() - window.height() - 4;
    window.move(x, std::clamp(y, screen.top(), std::max(screen.bottom() - window.height(), screen.top())));
  };
  const int height = FWindow ? FWindow->height() : 0, below = screen.bottom() - cursor.bottom() - 4,
            above = cursor.top() - screen.top() - 4;
  const bool isBelow = height <= below || below >= above;
  if (FWindow) move(*FWindow, FField.mapToGlobal(QPoint(FLeft, 0)).x(), isBelow);
  if (FCall) move(*FCall, FField.mapToGlobal(QPoint(FCallLeft, 0)).x(), !isBelow || FCall->height() > above);
}

// ---- Keys ------------------------------------------------------------------------------------------------------------------------------

bool TFieldNames::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::FocusIn) FField.installEventFilter(this);  // in front of a table, for which these keys end the cell
  if (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide) Close();
  if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress) return false;
  Look();                               // a quick hand has typed more since
  const auto [from, to] = Selection();  // which a letter replaces
  FLength = (FMemo ? FMemo->document()->characterCount() - 1 : FLine->text().size()) - (to - from);
  const auto& key = static_cast<QKeyEvent&>(*event);
  if (IsClosedBy(key)) {
    event->accept();
    if (event->type() != QEvent::KeyPress) return true;
    FBehindCall = -1;
    FMemo ? FMemo->moveCursor(QTextCursor::NextCharacter) : FLine->cursorForward(false);
    return true;
  }
  if (!TakesKey(key)) {
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) Remove(FWindow);  // who writes on, or is done here, needs no list
    return false;
  }
  event->accept();
  if (event->type() == QEvent::KeyPress) Press(key.key());
  return true;
}

bool TFieldNames::TakesKey(const QKeyEvent& key) {
  if (key.key() == Qt::Key_Space && key.modifiers() == Qt::ControlModifier) return true;
  const bool hasNames = FWindow && !FWindow->Model.Names.empty(), isMove = key.key() == Qt::Key_Up || key.key() == Qt::Key_Down;
  if (hasNames && isMove && key.modifiers() == Qt::AltModifier) return true;  // else it would move the action
  if (key.modifiers() & ~Qt::KeypadModifier || (!FWindow && !FCall)) return false;
  switch (key.key()) {
    case Qt::Key_Escape: return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: return hasNames;
    case Qt::Key_Tab:
    case Qt::Key_Return:
    case Qt::Key_Enter: return hasNames && FWindow->Row() >= 0 && !StandsThere(FWindow->Row());
    default: return false;
  }
}

// Who writes the ")" himself goes over the one that came with the name.
bool TFieldNames::IsClosedBy(const QKeyEvent& key) const {
  const auto [from, to] = Selection();
  const QString text = FBehindCall < 0 || key.text() != ")" || from != to ? QString() : Text();
  return from < text.size() && text[from] == ')' && text.size() - from - 1 == FBehindCall;
}

// Then a key does what it does in the field.
bool TFieldNames::StandsThere(int row) const { return FText.mid(FFrom, FTo - FFrom) == Q(FWindow->Model.Names[size_t(row)].Insert); }

void TFieldNames::Press(int key) {
  if (key == Qt::Key_Space) Ask();
  else if (key == Qt::Key_Escape) Close();
  else if (key == Qt::Key_Tab || key == Qt::Key_Return || key == Qt::Key_Enter) Take(FWindow->Row());
  else FWindow->Move(key);
}

void TFieldNames::Take(int row) {
  const TOfferedName name = FWindow->Model.Names[size_t(row)];
  const auto [from, to] = Selection();
  const int begin = FFrom, end = FTo + (to - from);
  Close();
  Replace(begin, end, Q(name.Insert), int(name.Back));
  if (name.Back > 0) FBehindCall = Text().size() - Cursor() - 1;
  FBegins = name.Kind == TNameKind::Function || name.Kind == TNameKind::Method;  // the parameters are next
  LookSoon();
}

}  // namespace Brantex
