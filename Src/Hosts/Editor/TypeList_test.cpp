#include "Hosts/Editor/TestWindow.h"

namespace Brantex {
namespace {

TEST(TTypeList, OffersFirstWhatMostPeopleMean) {
  Brantex::Test::TTestEditor editor;
  editor.Window->New();
  auto* search = editor.Find<QLineEdit>("Search");
  auto* tree = search->parentWidget()->findChild<QTreeWidget*>();
  for (const auto& [word, first] : std::initializer_list<std::pair<const char*, const char*>>{
           {"csv", "File Contents Iterator"},
           {"split", "Get Text At Index"},
           {"warn", "Run Script"},
           {"branch", "If .. Then"},
           {"increase", "Set Variable"},
           {"download", "HTTP Get File"},
           {"progress", "Set Run Status Message"},
           {"replace", "Text Find / Replace"},
           {"text", "Text Find / Replace"},
           {"script", "Run Script"},
           {"zip", "Run DOS Command / Batch File"},
           {"ssh", "Run DOS Command / Batch File"},
           {"sync", "Robocopy Mirror"},
           {"send", "Send Email"},
           {"compare", "File Compare"},
           {"move", "Move File(s)"},
           {"today", "Get DateTime"},
           {"kill", "Close Process"},
           {"del", "Delete File(s)"},
           {"Copy  file", "Copy File(s)"},
           {"copy/move", "FileSet Copy/Move"},
           {"for each", "File/Fileset Iterator"}}) {
    search->setText(word);
    EXPECT_EQ(tree->topLevelItem(0)->text(0), first) << word;
  }
}

}  // namespace
}  // namespace Brantex
