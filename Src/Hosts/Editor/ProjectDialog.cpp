#include "Hosts/Editor/ProjectDialog.h"

#include "Forms/ProjectForms.h"

namespace Brantex {
namespace {

void Mark(QWidget& page, const QString& text, bool isInFunctions) {
  const std::vector<const char*> names = {"memScript", "edtName", "edtAuthor", "memNotes"};
  for (size_t i = !isInFunctions; i < names.size(); ++i) {
    auto* field = page.findChild<QWidget*>(names[i]);
    auto* edit = qobject_cast<QLineEdit*>(field);
    auto* memo = qobject_cast<QPlainTextEdit*>(field);
    if (memo) memo->moveCursor(QTextCursor::Start);
    const int at = edit ? int(edit->text().indexOf(text, 0, Qt::CaseInsensitive)) : -1;
    if (at < 0 && !(memo && memo->find(text))) continue;
    field->setFocus();
    if (edit) edit->setSelection(at, int(text.size()));
    return;
  }
}

}  // namespace

void EditProject(TWorkspace& space, const QString& found, const std::string& language) {
  space.StoreField();
  TProjectForm form(space.Document->Project(), language);
  const auto mark = [&](QWidget& page) {
    if (!found.isEmpty()) Mark(page, found, !language.empty());
  };
  if (space.Edit(form, mark)) space.Change([&] { form.Store(); });
}

}  // namespace Brantex
