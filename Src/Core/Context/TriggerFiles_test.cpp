#include "Core/Context/TriggerFiles.h"

#include "Core/Project/TestProject.h"
#include "Core/Variables/ExpressionExpander.h"

namespace Brantex {
namespace {

TEST(TriggerFiles, AreReadFromAFileAndReachedByExpressions) {
  TTempDir dir;
  WriteAll(dir / "trigger.xml",
           "<TriggerOutput TriggerName='Nightly'><ArrayOfModifications>"
           "<FileModificationItem name='a&quot;b.txt'><values><value type='Action'>Edit</value><value type='User'>eva</value>"
           "<value type='User'>later</value></values></FileModificationItem>"
           "<FileModificationItem name='c.txt'><values><value type='Comment'>a &lt; b</value></values></FileModificationItem>"
           "</ArrayOfModifications></TriggerOutput>");
  auto project = (RegisterProjectTypes(), New<TMwProject>());
  auto expand = [&](const std::string& text) {
    return TExpressionExpander::ExpandExpression(project, project->GetVariables(), text, true);
  };
  EXPECT_EQ(expand("%MwTriggerFiles.Count%<%MwTriggerFiles.File(3)%>"), "0<>");
  ASSERT_TRUE(TriggerFiles()->LoadFromFile(dir / "trigger.xml"));
  EXPECT_EQ(TriggerFiles()->GetTriggerName(), "Nightly");
  EXPECT_EQ(TriggerFiles()->ToString(), "a\"b.txt|Edit|eva|\r\nc.txt|||a < b\r\n");
  EXPECT_EQ(TriggerFiles()->GetItem(1)->ToXMLString(),
            "<FileModificationItem name=\"c.txt\"><values><value type=\"Comment\">a &lt; b</value></values></FileModificationItem>");
  EXPECT_EQ(expand("%MwTriggerFiles.Count% %MwTriggerFiles.File(0).UserName% %MwTriggerFiles.File(1)%"), "2 eva c.txt");
  EXPECT_THROW(expand("%MwTriggerFiles.File(2)%"), EInvalidExpressionException);
  EXPECT_FALSE(TriggerFiles()->LoadFromFile(dir / "none.xml"));
  EXPECT_EQ(TriggerFiles()->GetCount(), 2);
  WriteAll(dir / "broken.xml", "<TriggerOutput>");
  EXPECT_FALSE(TriggerFiles()->LoadFromFile(dir / "broken.xml"));
  EXPECT_EQ(TriggerFiles()->GetCount(), 0);
}

}  // namespace
}  // namespace Brantex
