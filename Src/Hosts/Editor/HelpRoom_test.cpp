#include "Hosts/Editor/HelpRoom.h"

#include "Core/Actions/TestProjectRun.h"
#include "Hosts/Editor/TestWindow.h"

namespace Brantex::Test {
namespace {

TEST(HelpBesideTheWork, FollowsTheActionAndTheFieldInWhichSomebodyWrites) {
  TTestEditor editor;
  TTempDir dir;
  WriteAll(dir / "a.cvp5", TProjectText::From("tcreatedirectoryaction fileordirectory=new\naction.delay"));
  editor.Window->Open(Q(dir / "a.cvp5"));
  auto* text = editor.Find<QTextBrowser>("HelpText");
  EXPECT_FALSE(text->isVisible());
  editor.Choose("About this action");
  editor.Picture("Help");
  EXPECT_TRUE(text->toPlainText().contains("tcreatedirectoryaction")) << text->toPlainText().toStdString();
  auto* tree = dynamic_cast<TActionTree*>(editor.Find<QTreeWidget>("Actions"));
  for (QWidget* field : editor.Window->findChildren<QWidget*>()) {
    if (field->property("setting") == "fileordirectory") field->setFocus();
  }
  EXPECT_TRUE(text->toHtml().contains(Colour(kChosen).name())) << "the field's place is marked";
  tree->ChooseRow(1);
  EXPECT_TRUE(text->toPlainText().contains("action.delay"));
  editor.Choose("Keys");
  EXPECT_TRUE(text->toPlainText().contains("Ctrl+S\nSave")) << text->toPlainText().toStdString();
  tree->ChooseRow(0);
  EXPECT_TRUE(text->toPlainText().contains("Ctrl+S\nSave")) << "who reads something else goes on reading";
}

}  // namespace
}  // namespace Brantex::Test
