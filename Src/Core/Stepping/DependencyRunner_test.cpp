#include "Core/Stepping/DependencyRunner.h"

#include "Core/Stepping/TestRun.h"

namespace Brantex {
namespace {

// A call of the list "Sub" with parameters; the lines that it logs are kept.
struct TParametersTest : TRunTest, IMessageTarget {
  TParametersTest() {
    PVariableNameSpace names = Project->GetVariables();
    names->AddVariable("NAME", "", TVariableType::btString, "", "World", false, false, false);
    names->AddVariable("PASS", "", TVariableType::btPassword, "", "", false, false, false)->SetAsVariant("s3cret");
    names->AddVariable("OUT", "", TVariableType::btVariant, "", "", false, false, false);
    names->AddVariable("OUTPASS", "", TVariableType::btPassword, "", "", false, false, false);
    names->SetVariableValue("NAME", "World");
    Log->SetTarget(this);
    Log->SetChannel(Instance->GetActionMessageChannel());
    Params = List("Sub", "show")->GetParameters();
    List("Default", "call:Sub after");
    Find("call:Sub")->Params = Values = New<TTargetParamValueList>();
    Bodies["show"] = [this](TTestStep& step) {
      for (const auto& p : Params->ToList()) Trace.Add(step.GetVariableAsString(p->GetName()));
      return true;
    };
  }
  ~TParametersTest() override { Log->SetTarget(nullptr); }
  void HandleMessage(const IMessage& message) override {
    if (auto status = message.As<TCoreActionStatusMessage>()) Lines += status->MessageText + "\n";
    if (auto status = message.As<TCoreTargetStatusMessage>()) Lines += status->MessageText + "\n";
  }
  void Parameter(const char* name, TTargetParamType type, const char* defaultValue = "") {
    auto parameter = Params->AddNewParameter(name);
    parameter->SetParamType(type);
    parameter->SetDefaultValue(defaultValue);
  }
  std::string RunLogged() {
    Lines.clear();
    std::string result = Run();
    Instance->GetActionMessageChannel()->Flush();
    return result;
  }

  std::shared_ptr<TMessageDispatcher> Log = TMessageDispatcherFactory::CreateDispatcher();
  std::string Lines;
  std::shared_ptr<TTargetParametersCollection> Params;
  std::shared_ptr<TTargetParamValueList> Values;
};

TEST_F(TParametersTest, ValuesExpandInTheCallersVariablesAndFitTheParameter) {
  Parameter("Text", TTargetParamType::paString, "none");
  Parameter("NAME", TTargetParamType::paString, "mine");
  Parameter("Number", TTargetParamType::paInteger, "5");
  Parameter("Flag", TTargetParamType::paBoolean);
  EXPECT_EQ(RunLogged(), "False mine 5 none after ok");
  Values->AddParamValue("Text", " Hello %NAME%@@-^-@@! ");  // the caller's NAME, in two lines
  Values->AddParamValue("Number", "");
  Values->AddParamValue("Flag", "true");
  EXPECT_EQ(RunLogged(), "True mine 0 Hello World\r\n! after ok");
  EXPECT_EQ(Lines, "Parameter: [Flag] = [True]\nParameter: [Number] = [0]\nParameter: [Text] = [Hello World\r\n!]\n");
  Values->Clear();
  Values->AddParamValue("text", "other");  // of two names the exact one counts
  Values->AddParamValue("Text", "");
  EXPECT_EQ(RunLogged(), "False mine 5 none after ok");
  Values->Clear();
  Values->AddParamValue("text", "other");
  EXPECT_EQ(RunLogged(), "False mine 5 other after ok");
}

TEST_F(TParametersTest, AValueThatNoParameterTakesIsToldOnce) {
  Parameter("Target", TTargetParamType::paString, "production");
  Values->AddParamValue("Taget", "staging");
  List("Default", "loop*2(call:Sub)");
  Find("call:Sub")->Params = Values;
  EXPECT_EQ(RunLogged(), "production production ok");
  EXPECT_EQ(Lines, "The list \"Sub\" has no parameter \"Taget\"; did you mean \"Target\"?\n");
}

TEST_F(TParametersTest, AValueThatDoesNotFitKeepsTheListFromRunning) {
  Parameter("Number", TTargetParamType::paInteger);
  Parameter("Flag", TTargetParamType::paBoolean);
  for (auto [name, value] : {std::pair{"Number", "abc"}, {"Number", "1.5"}, {"Flag", "yes"}}) {
    Values->Clear();
    Values->AddParamValue(name, value);
    EXPECT_EQ(RunLogged(), " failed") << value;
    EXPECT_THAT(Lines, ::testing::StartsWith("Error : Setting Parameter [" + std::string(name) + "] - ['" + value + "' is not a valid"));
  }
}

TEST_F(TParametersTest, OutVariablesTakeTheValuesAfterAGoodRun) {
  Parameter("Text", TTargetParamType::paString);
  auto out = [&](const char* parameter, const char* variable) {
    auto value = New<TTargetParamValue>();
    value->VariableName = parameter;
    value->OutVariableName = variable;
    Values->Add(value);
  };
  out("Text", "OUT");
  Bodies["show"] = [](TTestStep& step) { return step.SetVariable("Text", "result"), true; };
  EXPECT_EQ(RunLogged(), "after ok");
  EXPECT_EQ(Lines, "Out variable [OUT] was set to [result].\n");
  EXPECT_EQ(Project->GetVariables()->GetVariableValue("OUT").ToText(), "result");

  Project->GetVariables()->SetVariableValue("OUT", "old");
  Bodies["show"] = [](TTestStep& step) { return step.SetVariable("Text", "result"), false; };
  EXPECT_EQ(RunLogged(), " failed");
  EXPECT_EQ(Project->GetVariables()->GetVariableValue("OUT").ToText(), "old");

  Values->Clear();
  out("Text", "UNKNOWN");
  out("Nothing", "OUT");
  out("Text", "OUT");
  Bodies["show"] = [](TTestStep& step) { return step.SetVariable("Text", "new"), true; };
  EXPECT_EQ(RunLogged(), " failed");
  EXPECT_THAT(Lines, ::testing::HasSubstr("Unable to set out variable [UNKNOWN]. [UNKNOWN] does not exist in ["));
  EXPECT_THAT(Lines, ::testing::HasSubstr("Unable to set out variable [OUT]. [Nothing] does not exist in [Sub] namespace."));
  EXPECT_EQ(Project->GetVariables()->GetVariableValue("OUT").ToText(), "new");
  EXPECT_THAT(Runner.GetOutcome().Errors, ::testing::HasSubstr("Unable to set out variable [UNKNOWN]. "));

  // Also where no action calls the list.
  Values->Remove(Values->GetParameterValueItem(1));
  List("Default", "never");
  Project->GetActionLists()->GetStartActionList()->GetDependencies()->Add(Project->GetActionLists()->GetListByName("Sub")->GetTargetID(),
                                                                          Values, false, true);
  EXPECT_EQ(RunLogged(), " failed");
  EXPECT_THAT(Runner.GetOutcome().Errors, ::testing::StartsWith("Unable to set out variable [UNKNOWN]. "));
  EXPECT_THAT(Lines, ::testing::StartsWith("Unable to set out variable [UNKNOWN]. "));
}

TEST_F(TParametersTest, PasswordsNeverReachTheLog) {
  Parameter("Login", TTargetParamType::paString);
  Values->AddParamValue("Login", "user:%PASS%");
  Values->GetParameterValueItem(0)->OutVariableName = "OUTPASS";
  EXPECT_EQ(RunLogged(), "user:s3cret after ok");
  EXPECT_THAT(Lines, ::testing::Not(::testing::HasSubstr("s3cret")));
  EXPECT_THAT(Lines, ::testing::HasSubstr("Parameter: [Login] = [user:*"));
}

}  // namespace
}  // namespace Brantex
