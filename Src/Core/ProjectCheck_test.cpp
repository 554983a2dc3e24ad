#include "Core/ProjectCheck.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Scripting/Provider.h"

namespace Brantex {
namespace {

class TSlowLanguage : public TScriptEngineClass {
 public:
  PScriptEngine Create() const override {
    FMayBegin.Wait();
    throw Exception("Its program isn't there");
  }
  std::string EngineLanguage() const override { return "Slow"; }
  bool CanBeCached() const override { return false; }
  bool BeginsSlowly() const override { return true; }
  std::string GetCommentToken() const override { return "#"; }
  std::string GetScriptHeader(const std::string&, TScriptParams&, bool) const override { return {}; }
  std::string GetScriptFooter(TScriptType) const override { return {}; }
  mutable TEvent FMayBegin{TEvent::ManualReset};
};

struct TProjectCheckTest : TProjectRunTest {};

TEST_F(TProjectCheckTest, AnEditorDoesNotStandStillWhileALanguageBegins) {
  auto language = std::make_unique<TSlowLanguage>();
  TEvent& mayBegin = language->FMayBegin;
  TCoreScripting::Provider().RegisterEngineClass(std::move(language));
  Open("action.group\n  action.script name=Condition scriptlanguage=Slow script=yes\n");
  TProjectCheck check(Instance);
  EXPECT_FALSE(check.GoOn(1));
  EXPECT_FALSE(check.GoOn(1));
  mayBegin.Set();
  while (!check.GoOn(10)) {
  }
  ASSERT_EQ(check.Problems.size(), 1u);
  EXPECT_EQ(check.Problems[0].Text, "Condition: Its program isn't there");
}

}  // namespace
}  // namespace Brantex
