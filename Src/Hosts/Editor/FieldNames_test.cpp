#include "Hosts/Editor/FieldNames.h"

#include <gmock/gmock.h>

#include "Hosts/Editor/TestWindow.h"

namespace Brantex::Test {
namespace {

struct TNames : testing::Test {
  TNames() {
    auto* layout = new QVBoxLayout(&Dialog);
    for (QWidget* field : std::initializer_list<QWidget*>{&Line, &Memo, &Combo}) layout->addWidget(field);
    Combo.setEditable(true);
    Combo.setInsertPolicy(QComboBox::NoInsert);
    Combo.completer()->setCompletionMode(QCompleter::PopupCompletion);
    for (QWidget* field : std::initializer_list<QWidget*>{&Line, &Memo, &Combo}) new TFieldNames(*field, [this] { return Place(); });
    for (const char* name : {"QUARTER", "QUOTE", "ZEBRA"}) Document->AddVariable(name, "its value");
    Dialog.show();
    Dialog.activateWindow();
    TTestEditor::Wait(1);
  }
  ~TNames() override {
    for (QWidget* field : std::initializer_list<QWidget*>{&Line, &Memo, &Combo}) field->setParent(nullptr);
  }
  // Letters, and keys by their names: "%QU<Down><Enter>".
  void Write(const QString& keys) {
    static const std::map<QString, std::pair<int, QString>> kKeys = {
        {"Down", {Qt::Key_Down, ""}},  {"Up", {Qt::Key_Up, ""}},     {"Enter", {Qt::Key_Return, "\r"}},  {"Tab", {Qt::Key_Tab, "\t"}},
        {"Esc", {Qt::Key_Escape, ""}}, {"Left", {Qt::Key_Left, ""}}, {"Back", {Qt::Key_Backspace, "\b"}}};
    for (qsizetype at = 0; at < keys.size(); ++at) {
      if (keys[at] != '<') {
        const QString letter = keys.mid(at, keys[at].isHighSurrogate() ? 2 : 1);
        TTestEditor::Press(0, {}, letter);
        at += letter.size() - 1;
        continue;
      }
      const QString name = keys.mid(at + 1, keys.indexOf('>', at) - at - 1);
      at += name.size() + 1;
      if (name == "Ask") TTestEditor::Press(Qt::Key_Space, Qt::ControlModifier, " ");
      else if (name == "All") TTestEditor::Press(Qt::Key_A, Qt::ControlModifier, "\x01");
      else if (name == "Undo") TTestEditor::Press(Qt::Key_Z, Qt::ControlModifier, "\x1a");
      else TTestEditor::Press(kKeys.at(name).first, {}, kKeys.at(name).second);
    }
  }
  bool IsOpen() const {
    return std::ranges::any_of(Dialog.findChildren<QFrame*>("Names"), [](const QFrame* list) { return list->isVisible(); });
  }
  QString Written(QWidget& field, const QString& keys) {
    Line.clear(), Memo.clear(), Combo.clearEditText();
    Dialog.show();
    Dialog.activateWindow();
    field.setFocus();
    Write(keys);
    QString text = &field == &Line ? Line.text() : &field == &Memo ? Memo.toPlainText() : Combo.currentText();
    if (IsOpen()) Write("<Esc>");
    if (IsOpen()) ADD_FAILURE() << "The list is open behind " << keys.toStdString();
    return text;
  }
  std::optional<TNameQuestion> Place() const { return TNameQuestion{.Project = Document->Project(), .Language = Language}; }
  std::string Language;
  TTestEditor Editor;
  std::unique_ptr<TDocument> Document = TDocument::New();
  QDialog Dialog;
  QLineEdit Line;
  QPlainTextEdit Memo;
  QComboBox Combo;
};

TEST_F(TNames, AreTakenOnlyByThoseWhoMeanIt) {
  struct TCase {
    const char *Keys, *Text;
  } const cases[] = {
      {"date +%%F<Enter>", "date +%%F"},  // a sign is no name
      {"date +%Q<Enter>", "date +%Q"},    // nor is a single letter, for who doesn't look at the list
      {"date +%Q<Tab>", "date +%Q"},
      {"%Q<Down><Enter>", "%QUARTER%"},
      {"%Q<Down><Down><Enter>", "%QUOTE%"},
      {"%Q<Up><Tab>", "%QUOTE%"},
      {"%QU<Enter>", "%QUARTER%"},
      {"%qu<Tab>", "%QUARTER%"},
      {"%QUARTER<Enter>", "%QUARTER%"},
      {"%QU<Down><Enter>", "%QUOTE%"},
      {"%UO<Enter>", "%UO"},               // no name begins so
      {"%QU<Down>A<Enter>", "%QUARTER%"},  // the chosen one has gone
      {"%<Down><Esc><Enter>", "%"},
      {"%QUX<Back><Down>", "%QU"},
      {"a <Ask>qu<Enter>", "a %QUARTER%"},
      {"a/7<Ask>qu<Enter>", "a/7%QUARTER%"},
      {"a/q<Ask>zeb<Enter>", "a/q%ZEBRA%"},  // though names begin with q
      {"a/q<Ask>uo<Enter>", "a/%QUOTE%"},
      {"a/<Ask>QUARTER<Enter>", "a/%QUARTER%"},
      {"<Ask><Enter>b", "%QUARTER%b"},
      {"<Ask>%z<Down><Enter>", "%ZEBRA%"},
      {"%<Left><Enter>", "%"},
      {"old<All>%qu<Tab>", "%QUARTER%"},
      {"%qu<Ask><Enter>x<Undo>", "%QUARTER%"},
      {"%qu<Ask><Enter><Undo>o", "%quo"},  // what was typed is back, and not selected
      {"ä𝄞%qu<Ask><Enter>", "ä𝄞%QUARTER%"},
      {"%QUARTER%<Down><Enter>", "%QUARTER%"},  // whole
  };
  for (const TCase& c : cases) {
    EXPECT_EQ(Written(Line, c.Keys).toStdString(), c.Text) << c.Keys;
    EXPECT_EQ(Written(Combo, c.Keys).toStdString(), c.Text) << c.Keys << " in a list to write in";
    EXPECT_EQ(Written(Memo, c.Keys).trimmed().toStdString(), c.Text) << c.Keys << " in several lines";
  }
}

TEST_F(TNames, AreTakenWithoutAnEndOfTheCell) {
  struct TCells : QStyledItemDelegate {
    explicit TCells(TFieldNames::TPlace place) : Place(std::move(place)) {}
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const override {
      auto* line = new QLineEdit(parent);
      new TFieldNames(*line, Place);
      return line;
    }
    TFieldNames::TPlace Place;
  } cells([this] { return Place(); });
  QTableWidget table(1, 2);
  table.setItemDelegate(&cells);
  Dialog.layout()->addWidget(&table);
  for (const char* keys : {"a%QU<Enter>b<Enter>", "a%QU<Tab>b<Enter>", "a%<Esc>QU<Ask><Enter>b<Enter>"}) {
    auto* cell = new QTableWidgetItem;
    table.setItem(0, 0, cell);
    table.editItem(cell);
    Write(keys);
    TTestEditor::Wait(1);
    EXPECT_EQ(cell->text().toStdString(), "a%QUARTER%b") << keys;
  }
  table.setParent(nullptr);
}

TEST_F(TNames, ShowTheParametersOfACallUntilItsEnd) {
  Language = "JavaScript";
  Memo.setFocus();
  const auto call = [this] {
    for (const auto* label : Dialog.findChildren<QLabel*>("Call")) {
      if (label->isVisible()) return label->text().section("<br>", 0, 0).toStdString();
    }
    return std::string();
  };
  Write("x = GetValueFromIniFile(");
  EXPECT_EQ(call(), "GetValueFromIniFile(<b>file</b>, section, name, default)");
  Write("'a.ini',<Enter> 'Main'");
  EXPECT_EQ(call(), "GetValueFromIniFile(file, <b>section</b>, name, default)");
  Write(")");
  EXPECT_EQ(call(), "");
  for (QWidget* field : std::initializer_list<QWidget*>{&Line, &Memo})
    EXPECT_EQ(Written(*field, "FileEx<Ask><Enter>'a')").toStdString(), "FileExists('a')") << "the bracket came with the name";
}

TEST_F(TNames, CloseWithoutTheirDialogAndGoWithTheirField) {
  Line.setFocus();
  Write("%");
  EXPECT_TRUE(IsOpen());
  EXPECT_TRUE(Line.hasFocus());
  Write("<Esc>");
  EXPECT_FALSE(IsOpen());
  EXPECT_TRUE(Dialog.isVisible());
  Write("<Ask>");
  Memo.setFocus();
  EXPECT_FALSE(IsOpen());
  {
    QWidget other;
    auto* field = new QLineEdit(&other);
    new TFieldNames(*field, [this] { return Place(); });
    other.show();
    other.activateWindow();
    field->setFocus();
    Write("%");
  }
  TTestEditor::Wait(100);
}

}  // namespace
}  // namespace Brantex::Test
