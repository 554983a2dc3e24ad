#pragma once
#include "Core/Actions/OutputMonitor.h"
#include "Core/Init.h"
#include "Core/Project/Project.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"

// For tests: the stored classes of the core and an action to fill lists with.
namespace Brantex::Test {

struct TTestAction : TMwAction {
  CORVANE_CLASS(TTestAction)
  std::string Text, Token, ActionListID, Preset = "as new";
  int Number = 0;
  TStatusTag Tag = TStatusTag::Information;
  std::shared_ptr<TStrings> Lines = New<TStrings>();
};

// clang-format off
inline const TClass& TTestAction::Class() {
  static const TClass& info = Describe<TTestAction, TMwAction>("TTestAction")
      .StoredAs("action.test")
      .Published<&TTestAction::Text>("Text")
      .Published<&TTestAction::Token>("Token").Encrypted("ActionPackage")
      .Published<&TTestAction::ActionListID>("ActionListID")
      .Published<&TTestAction::Number>("Number")
      .Published<&TTestAction::Preset>("Preset")
      .Published<&TTestAction::Tag>("Tag").Default(TStatusTag::Information)
      .Published<&TTestAction::Lines>("Lines");
  return info;
}
// clang-format on

inline void RegisterProjectTypes() {
  InitCore();
  TSerializationRegistry::RegisterClass(TTestAction::Class());
}

}  // namespace Brantex::Test
