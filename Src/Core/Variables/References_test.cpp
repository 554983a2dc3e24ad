#include "Core/ProjectObjects/Service.h"
#include "Core/Variables/References.h"

#include "Core/Project/TestProject.h"
#include "Core/ProjectObjects/TestObjects.h"
#include "Core/Variables/ExpressionExpander.h"
#include "Core/Variables/Variable.h"

namespace Brantex {
namespace {

TEST(References, FollowAVariableAndNothingElse) {
  RegisterProjectTypes();
  auto project = New<TMwProject>();
  PVariableNameSpace names = project->GetVariables(), local = New<TVariableNamespace>();
  local->SetNameSpaceScope(TVariableScope::vtLocal);
  local->SetName("Local");
  local->SetParentNamespace(names);
  auto add = [](const PVariableNameSpace& level, const std::string& name, const std::string& value) {
    level->AddVariable(name, {}, TVariableType::btString, {}, value, false, false, false);
  };
  add(names, "DAY", "monday");
  add(names, "ONE", "1");
  add(names, "DAY.Long", "long");
  add(names, "Files", "a variable");
  add(names, "OWN", "of the project");
  add(local, "OWN", "nearer");
  project->GetProjectObjectService()->RegisterObject(New<Brantex::Test::TFiles>());
  const TStrings renames({"Day=WEEKDAY", "Files=LIST", "OWN=MINE"});

  const std::pair<const char*, const char*> cases[] = {
      {"%DAY% $(day) DAY", "%WEEKDAY% $(WEEKDAY) DAY"},
      {"%!DAY%/%DAY.ToUpper%", "%!WEEKDAY%/%WEEKDAY.ToUpper%"},
      {"%Project.DAY% %Project.DAY.ToUpper()%", "%Project.WEEKDAY% %Project.WEEKDAY.ToUpper()%"},
      {"%ONE.Contains(%DAY%)% %DAY.Contains('%DAY%')%", "%ONE.Contains(%WEEKDAY%)% %WEEKDAY.Contains('%DAY%')%"},
      {"$(DAY.SubString(1, $(ONE))) x", "$(WEEKDAY.SubString(1, $(ONE))) x"},
      // These only look like it.
      {"%%DAY%% $$(DAY) $DAY", "%%DAY%% $$(DAY) $DAY"},
      {"%DAY.Long% %DAYS% %DAY(x)%", "%DAY.Long% %DAYS% %DAY(x)%"},
      {"100% of %DAY%", "100% of %DAY%"},
      {"%Files.Count% %OWN% %Project.OWN%", "%Files.Count% %OWN% %Project.MINE%"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(RenameInExpressions(project, local, text, renames, names), expected) << text;
  EXPECT_EQ(RenameInExpressions(project, local, "%OWN% %Project.OWN%", renames), "%MINE% %Project.OWN%") << "what the name means there";

  auto expand = [&](const std::string& text) { return TExpressionExpander::ExpandExpression(project, local, text, false); };
  std::vector<std::string> before;
  for (const auto& [text, expected] : cases) before.push_back(expand(text));
  add(names, "WEEKDAY", "monday");
  add(names, "MINE", "of the project");
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(expand(cases[i].second), before[i]) << "a run reads the same";
}

}  // namespace
}  // namespace Brantex
