#pragma once
#include "Core/Actions/TestProjectRun.h"
#include "Core/Completion/Names.h"
#include "Core/Project/Target.h"
#include "Core/Variables/ExpressionExpander.h"

namespace Brantex::Test {

// Asks which names fit in a field of the action "here".
struct TNamesTest : TProjectRunTest {
  void Open(const std::string& text) {
    TProjectRunTest::Open(text);
    Question.Project = Instance->GetProject();
    Question.Action = Question.Project->GetActionLists()->GetListByIndex(0)->FindActionByDescription("here");
  }

  // Of a text in which "|" is the cursor.
  TOfferedNames Offer(std::string text) {
    const size_t cursor = text.find('|');
    Question.Text = text.erase(cursor, 1);
    Question.Cursor = Text::Length(text.substr(0, cursor));
    return OfferNames(Question);
  }

  std::string Names(const std::string& text) {
    std::string names;
    for (const TOfferedName& name : Offer(text).Names) {
      if (name.Kind != TNameKind::EnvironmentVariable && name.Kind != TNameKind::SystemVariable)
        names += (names.empty() ? "" : " ") + name.Name;
    }
    return names;
  }

  // The text once somebody has taken the name, with the cursor in it.
  std::string Take(const std::string& text, const std::string& name) {
    const TOfferedNames offered = Offer(text);
    const auto taken = std::ranges::find(offered.Names, name, &TOfferedName::Name);
    if (taken == offered.Names.end()) return "not offered";
    const std::u16string before = Text::ToUtf16(Question.Text), insert = Text::ToUtf16(taken->Insert);
    const size_t cursor = offered.From + insert.size() - taken->Back;
    std::u16string after = before.substr(0, offered.From) + insert + before.substr(offered.To);
    return Text::FromUtf16(after.insert(cursor, u"|"));
  }

  TNameQuestion Question;
};

}  // namespace Brantex::Test
