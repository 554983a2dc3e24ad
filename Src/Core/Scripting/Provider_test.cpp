#include "Core/Scripting/Provider.h"

#include "Core/Init.h"

namespace Brantex {
namespace {

struct TProviderTest : ::testing::Test {
  TProviderTest() { InitCore(); }
  TMwScriptEngineProvider& Provider = TCoreScripting::Provider();
};

TEST_F(TProviderTest, KeepsFourIdleEngines) {
  EXPECT_THROW(Provider.GetEngine("Cobol"), Exception);
  std::vector<PScriptEngine> first, second;
  for (int i = 0; i < 5; ++i) first.push_back(Provider.GetEngine("vbscript"));
  for (auto& engine : first) Provider.ReleaseEngine(engine, true);
  PScriptEngine forced = Provider.GetEngine("VBScript", true);
  for (int i = 0; i < 5; ++i) second.push_back(Provider.GetEngine("VBScript"));
  auto wasThere = [&](const PScriptEngine& engine) { return std::find(first.begin(), first.end(), engine) != first.end(); };
  EXPECT_FALSE(wasThere(forced));
  EXPECT_EQ(std::count_if(second.begin(), second.end(), wasThere), 4);
  for (auto& engine : second) Provider.ReleaseEngine(engine, false);
  EXPECT_FALSE(wasThere(Provider.GetEngine("VBScript")));
}

TEST_F(TProviderTest, EnginesCheckSyntax) {
  struct {
    const char *language, *good, *bad;
    int line, column;
  } cases[] = {{"JavaScript", "var a = 1;", "var a;\nvar = 1;", 2, 5}, {"JavaScript", "a = 'x'", "a = 'x'\r\nb = 'ü' 'x' 5;", 2, 9},
               {"JavaScript", "let abc;", "let abc; let abc;", 1, 14}, {"JavaScript", "a = 1", "a = 'x\nb = 5", 1, 5},
               {"JavaScript", "f(1)", "f(1\n)\nif (f(2) {\n}", 3, 10}, {"JavaScript", "f()", "if (f()) {\n  f()", 2, 6},
               {"VBScript", "a = 1", "a = 1\nb = = 2", 2, 5}};
  for (auto& c : cases) {
    PScriptEngine engine = Provider.GetEngine(c.language);
    int line = 0, column = 0;
    std::string message;
    EXPECT_TRUE(engine->CheckScriptSyntax(c.good, line, column, message)) << message;
    EXPECT_FALSE(engine->CheckScriptSyntax(c.bad, line, column, message));
    EXPECT_EQ(line, c.line) << message;
    EXPECT_EQ(column, c.column) << message;
    EXPECT_FALSE(message.empty());
    Provider.ReleaseEngine(engine, true);
  }
}

TEST_F(TProviderTest, AConditionIsOneExpression) {
  const std::tuple<const char*, const char*, int> cases[] = {
      {"Python", "n > 9", 0},
      {"Python", "# enough\nn > 9", 0},
      {"Python", "n = 1\nResult = n > 9", 0},
      {"Python", "n = 1\nn > 9", 3},
      {"Python", "n = 1; n > 9", 2},
      {"Python", "import os\nResult = os.sep == '/'", 0},
      {"Python", "import os\nos.sep == '/'", 2},
      {"VBScript", "a > 1", 0},
      {"VBScript", "a >", 2},
      {"VBScript", "' enough\nRem for now\na > 1", 0},
      {"VBScript", "' enough\na >", 3},
  };
  for (const auto& [language, text, badLine] : cases) {
    PScriptEngine engine = Provider.GetEngine(language);
    int line = 0, column = 0;
    std::string message;
    EXPECT_EQ(engine->CheckCondition(text, line, column, message), badLine == 0) << text << message;
    EXPECT_EQ(line, badLine) << text << message;
    Provider.ReleaseEngine(engine, true);
  }
}

TEST_F(TProviderTest, ASyntaxErrorFailsAlsoWithoutParameters) {
  for (const char* language : {"JavaScript", "VBScript", "Python"}) {
    PScriptEngine engine = Provider.GetEngine(language);
    TBuildScript script;
    script.SetName("Sum");
    script.SetScript("if (((");
    TVariant result;
    std::string error;
    EXPECT_THROW(engine->ExecuteScript(script, {}, result, error), Exception) << language;
    Provider.ReleaseEngine(engine, true);
  }
}

// Without an action nobody logs a failure, so it is raised with its place.
TEST_F(TProviderTest, EnginesRunFunctionsWithCommonTexts) {
  struct {
    const char *language, *text, *common, *failure;
  } cases[] = {{"VBScript", "b = 9\nSum = a + Two(b)", "Function Two(n)\nTwo = 18 / n\nEnd Function",
                "VBScript runtime error\r\nDivision by zero\r\nIn Action CommonScript, Line: 2\r\nChar : 1"},
               {"JavaScript", "b = 9; return a + two(b);", "function two(n) {\n  if (n == 0) throw 'Nothing';\n  return 18 / n;\n}",
                "JavaScript runtime error\r\nNothing\r\nIn Action CommonScript, Line: 2"}};
  for (auto& c : cases) {
    PScriptEngine engine = Provider.GetEngine(c.language);
    TBuildScript script;
    script.SetName("Sum");
    script.SetScript(c.text);
    script.GetParams().ScriptType = TScriptType::stFunction;
    script.GetParams().AddNamedParam("a", TScriptParamType::ptConst).ParamValue = 5;
    script.GetParams().AddNamedParam("b", TScriptParamType::ptVar).ParamValue = 1;
    TVariant result;
    std::string error;
    EXPECT_TRUE(engine->ExecuteScript(script, {{"Action CommonScript", c.common}}, result, error));
    EXPECT_EQ(result.ToInt(), 7);
    EXPECT_EQ(script.GetParams().GetValue("b").ToInt(), 9);
    script.SetScript(Text::Replace(c.text, "9", "0"));
    try {
      engine->ExecuteScript(script, {{"Action CommonScript", c.common}}, result, error);
      ADD_FAILURE() << c.language;
    } catch (const Exception& e) {
      EXPECT_EQ(e.Message(), std::string("Error Executing script : Sum\r\n") + c.failure);
    }
    EXPECT_EQ(script.GetParams().GetValue("b").ToInt(), 9);
    Provider.ReleaseEngine(engine, true);
  }
}

}  // namespace
}  // namespace Brantex
