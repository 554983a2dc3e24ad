#pragma once
#include <cmath>
#include <deque>

#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Packages/ActionService.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/ProjectObjects/DesignService.h"
#include "Core/Serialization/DSL.h"
#include "Forms/PropertyPage.h"

namespace Brantex::Test {

// Answers the questions of a page from lists, in their order; after the last answer it says "cancel".
class TTestHost : public IPageHost {
 public:
  std::deque<std::vector<std::string>> Files;
  std::deque<std::string> Texts;       // also folders
  std::deque<int> Choices;             // of buttons and menus
  std::function<bool(TForm&)> OnForm;  // what the user does in a dialog
  std::function<void(TFileSelectionList&, bool& hidden)> OnFileSelections;
  std::vector<std::string> Questions;  // that were asked
  TFileDialog LastDialog;

  std::vector<std::string> ChooseFiles(const TFileDialog& dialog, int& filter) override { return LastDialog = dialog, Next(Files, {}); }
  bool ChooseFolder(const std::string& title, std::string& folder) override { return TakeText(title, folder); }
  int Ask(const std::string& title, const std::string& text, const std::vector<std::string>&) override {
    return Questions.push_back(text), Next(Choices, -1);
  }
  bool AskText(const std::string& title, const std::string& prompt, std::string& text) override { return TakeText(prompt, text); }
  int Choose(const std::vector<std::string>&) override { return Next(Choices, -1); }
  bool ShowForm(TForm& form) override { return form.SetHost(this), OnForm && OnForm(form); }
  bool EditFileSelections(TFileSelectionList& list, bool& hidden) override {
    return OnFileSelections && (OnFileSelections(list, hidden), true);
  }
  void ShowVariableEditor() override { Questions.push_back("variables"); }
  void Later(const std::string&, int, const std::function<void()>& call) override { call(); }

 private:
  template <class T>
  static T Next(std::deque<T>& answers, T none) {
    if (answers.empty()) return none;
    T answer = answers.front();
    answers.pop_front();
    return answer;
  }
  bool TakeText(const std::string& question, std::string& text) {
    Questions.push_back(question);
    if (Texts.empty()) return false;
    text = Next(Texts, {});
    return true;
  }
};

// An action in a project of its own, as an editor has it, and its pages.
class TPagesTest {
 public:
  explicit TPagesTest(const std::string& actionClass) {
    StartCore(TStartFor::Editor);
    LoadPages();
    Instance->NewProject();
    for (const char* name : {"ONE", "TWO"})
      Instance->GetProject()->GetVariables()->AddVariable(name, {}, TVariableType::btVariant, {}, {}, false, false, false);
    Instance->ResetVariables();
    auto design = New<TMwProjectObjectDesignServiceImpl>();
    design->SetProject(Instance->GetProject());
    SetMwProjectObjectDesignServices(design);
    const TClass* type = TSerializationRegistry::FindClassByClassName(actionClass);
    if (!type) throw Exception("There is no class " + actionClass);
    PAction root = Instance->GetProject()->GetActionLists()->GetListByIndex(0)->GetRootAction();
    Action = NewAction(*type);
    Action->SetParent(root);
  }
  PAction NewAction(const TClass& type, const std::string& definition = {}) {  // in the project, but not in a list
    TSerializable action =
        CreateSerializable(type, Instance->GetProject()->GetActionLists()->GetListByIndex(0)->GetRootAction(), {}, definition);
    action->SetRootObject(Instance->GetProject()->AsSerializable());
    return std::static_pointer_cast<TMwAction>(action);
  }
  // The page, with the action's data in it.
  TPropertyPage& Show(const std::string& name) {
    FPages.push_back(NewPropertyPage(name));
    if (!FPages.back()) throw Exception("There is no page " + name);
    FPages.back()->SetHost(&Host);
    FPages.back()->ReadActionData(*Action);
    return *FPages.back();
  }
  std::string Get(const std::string& property) { return GetText(*Action, property); }
  void Set(const std::string& property, const std::string& value) { SetText(*Action, property, value); }

  PApplicationInstance Instance = NewApplicationInstance(false);
  PAction Action;
  TTestHost Host;

 private:
  std::vector<std::unique_ptr<TPropertyPage>> FPages;
};

// A value other than the one that the control has, as a user could enter it; none when there is no other.
inline std::optional<TVariant> OtherValue(const TControl& control) {
  switch (control.Kind) {
    case TControl::CheckBox: return !(control.Value.IsNull() || control.On());
    case TControl::Radio: return control.On() ? std::nullopt : std::optional<TVariant>(true);
    case TControl::Edit:
    case TControl::Password:
    case TControl::Memo: return control.Text() + "7";
    case TControl::Spin: return control.Value.ToInt64() == control.Min + 1 ? control.Min + 2 : control.Min + 1;
    case TControl::Date: return TDateTime{control.Value.ToDouble() + 40000};
    case TControl::Time: {  // another time of the same day
      const double old = control.Value.ToDouble();
      return TDateTime{old - std::floor(old) < 0.5 ? old + 0.25 : old - 0.25};
    }
    case TControl::DropDown:
    case TControl::Combo:
      for (size_t i = 0; i < control.Items.size(); ++i) {
        if (int(i) != control.Index() && !control.Items[i].empty())
          return control.Value.IsText() ? TVariant(control.Items[i]) : TVariant(int(i));
      }
      return std::nullopt;
    default: return std::nullopt;
  }
}

// Showing and saving a page changes nothing, and what a user changes is stored.
inline void ExpectPageKeepsWhatItShows(const std::string& actionClass, const std::string& name) {
  SCOPED_TRACE(actionClass + " " + name);
  TPagesTest test(actionClass);
  auto text = [&] { return TDSLWriter::WriteToStream(test.Instance->GetProject(), TEncoding::UTF8); };
  const std::string before = text();
  TPropertyPage& page = test.Show(name);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(text(), before) << "shown and saved";
  for (size_t i = 0; i < page.Controls().size(); ++i) {
    TPropertyPage& changed = test.Show(name);
    TControl& control = changed.Controls()[i];
    const auto value = control.IsShown() && control.IsUsable() && !control.Bindings.empty() ? OtherValue(control) : std::nullopt;
    if (!value) continue;
    changed.Change(control, *value);
    const std::string shown = control.Value.ToText();
    changed.WriteActionData(*test.Action);
    EXPECT_EQ(test.Show(name).Controls()[i].Value.ToText(), shown) << control.Name;
  }
}

// What must follow on a page when the user changes one control.
struct TPageRule {
  const char *Action, *Page, *Changed;
  TVariant Value;
  const char *Follows, *State;  // usable, locked, hidden, or a value
};
inline void ExpectRules(const std::vector<TPageRule>& rules) {
  for (const auto& [action, name, changed, value, follows, state] : rules) {
    TPagesTest test(action);
    TPropertyPage& page = test.Show(name);
    page.Change(page.Find(changed), value);
    const TControl& control = page.Find(follows);
    const std::string found = !control.IsShown() ? "hidden" : control.IsUsable() ? "usable" : "locked";
    EXPECT_THAT(state, testing::AnyOf(found, control.Text())) << name << " " << changed;
  }
}

// All pages that a package names for its actions.
inline void ExpectPagesOfPackage(const std::string& package) {
  TPagesTest test("TCommentAction");
  int count = 0;
  for (const auto& category : ActionService().GetCategories()) {
    for (const auto& type : category->Types) {
      if (type->Package.find(package) == std::string::npos) continue;
      for (const std::string& name : ActionService().GetPropertyPages(*type->ActionClass)) {
        EXPECT_TRUE(NewPropertyPage(name)) << name;
        ++count;
      }
    }
  }
  EXPECT_GT(count, 50);
}

}  // namespace Brantex::Test
