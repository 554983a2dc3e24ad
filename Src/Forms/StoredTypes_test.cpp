#include "Core/Actions/Service.h"
#include "Core/Project/TestForms.h"
#include "Core/Utils/Files.h"
#include "Forms/TestPages.h"

namespace Brantex {
namespace {

// A project with an action of every type that has a value in each of its properties, and with every system variable by name. It stays as it was
// written: what a file of today holds must mean the same tomorrow. CORVANE_WRITE_TYPES=1 writes it anew, which only new types are a reason for.
TEST(StoredTypes, KeepTheirNamesAndProperties) {
  TPagesTest start("TCommentAction");
  const std::string file = SourceDir() / "Src/Forms/TestData/AllTypes.cvp5";
  const auto asText = [](const PProject& project) { return TDSLWriter::WriteToStream(project, TEncoding::UTF8); };
  if (getenv("CORVANE_WRITE_TYPES")) {
    const PProject project = start.Instance->GetProject();
    const PAction root = project->GetActionLists()->GetStartActionList()->GetRootAction();
    root->Clear();
    for (const auto& category : ActionService().GetCategories()) {
      for (const auto& type : category->Types) {
        const auto action = std::dynamic_pointer_cast<TMwAction>(CreateSerializable(*type->ActionClass, nullptr));
        action->SetRootObject(project->AsSerializable());
        action->SetParent(root);
        Fill(*action);
      }
    }
    std::string names;
    const PVariableNameSpace system = project->GetVariables()->ResolveNamespace(TVariableScope::vtSystem);
    for (const PVariable& variable : system->Variables()) names += "%" + variable->GetName() + "%\r\n";
    project->SetProjectNotes(names);
    WriteAll(file, asText(project));
  }
  const PProject project = TProjectReaderFactory::CreateReader(file)->LoadFromFile(file);
  EXPECT_EQ(asText(project), ReadAll(file));
  for (const std::string& name : Text::SplitLines(project->GetProjectNotes())) {
    EXPECT_TRUE(start.Instance->GetVariableNameSpace()->IsVariableDefined(name.substr(1, name.size() - 2))) << name;
  }
}

}  // namespace
}  // namespace Brantex
