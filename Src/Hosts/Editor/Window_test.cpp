#include "Hosts/Editor/TestWindow.h"

namespace Brantex {
namespace {

TEST(Editor, MakesAProjectFromNothingToAFinishedRun) {
  TTestEditor editor;
  TTempDir dir;
  editor.Picture("1-start");
  editor.Window->New();
  editor.Type("create dir");
  editor.Picture("2-search");
  editor.Press(Qt::Key_Return);
  editor.Picture("3-problem");
  EXPECT_FALSE(editor.Find<QPushButton>("Problems")->isHidden()) << "it has no folder yet";
  editor.Type(Q(dir / "reports"));
  EXPECT_TRUE(editor.Find<QPushButton>("Problems")->isHidden());
  editor.Run();
  editor.Picture("4-run");
  EXPECT_TRUE(std::filesystem::is_directory(dir.Path / "reports")) << editor.Find<QLabel>("RunState")->text().toStdString();
}

TEST(Editor, ShowsTheExamples) {
  TTestEditor editor;
  for (const char* name : {"Backup", "FlowControl", "Texts", "Release"}) {
    editor.Window->Open(Q((SourceDir() / "Examples" / (std::string(name) + ".cvp5")).string()));
    editor.Press(Qt::Key_Down);
    editor.Picture(QString("5-") + name);
    EXPECT_FALSE(editor.Window->Document()->IsModified());
  }
}

}  // namespace
}  // namespace Brantex
