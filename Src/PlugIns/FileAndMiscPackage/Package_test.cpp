#include "PlugIns/FileAndMiscPackage/Package.h"

#include "Core/Project/TestForms.h"
#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"

namespace Brantex {
namespace {

TEST(FilePackage, ItsTypesHaveTheirOrderAndOnlyEditorsGetPages) {
  InitCore();
  RegisterFilePackage(false);
  std::vector<std::string> names;
  for (const auto& category : ActionService().GetCategories()) {
    for (const auto& type : category->Types) {
      if (category->Name == "Files & Directories" && names.size() < 9) names.push_back(type->Name);
    }
  }
  EXPECT_THAT(names, testing::ElementsAre("If File/Folder Exists", "Create Directory", "Delete Directory", "Move Directory",
                                          "Clean Directory", "Delete File(s)", "Copy File(s)", "Move File(s)", "Set File Attributes"));
  EXPECT_TRUE(ActionService().GetPropertyPages(TCopyFilesAction::Class()).empty());
  RegisterFilePackage(true);
  EXPECT_THAT(ActionService().GetPropertyPages(TCopyFilesAction::Class()), testing::ElementsAre("TCopyFrame"));
}

TEST(FilePackage, ItsActionsComeBackFromEveryForm) {
  RegisterProjectTypes();
  RegisterFilePackage(false);
  TestFormsOfAllActions();
}

}  // namespace
}  // namespace Brantex
