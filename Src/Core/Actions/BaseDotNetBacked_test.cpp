#include "Core/Actions/BaseDotNetBacked.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Actions/Validation.h"
#include "Core/Packages/ActionService.h"
#include "Core/Utils/ErrorReport.h"

namespace Brantex {
namespace {

using ::testing::HasSubstr;

// A class of the assembly "Work".
struct TBackingObject : TObject, ICustomAction, ICustomActionDesignTime, ICustomActionDesignTimeCleanup, ICustomActionMailbox {
  explicit TBackingObject(std::string& trace) : Trace(trace) { Trace += "made "; }
  bool CanTerminate() override { return true; }
  bool Execute(TCustomActionContext& context) override {
    const std::string task = context.Properties->ValueAsString("Task");
    DispatchCall(context.ActionInfo, "PrivateSendLogMessage", {"doing " + task, 0});
    if (task == "clr") throw ECLRException("broken", "Work.dll", "at Work.Do");
    if (task == "raise") throw Exception("raised");
    return task != "wait" || !Ended.Wait(20000);
  }
  bool Validate(TCustomActionContext& context) override {
    DispatchCall(context.ActionInfo, "PrivateSendValidationErrorMessage", {"Task", "is wrong"});
    DispatchCall(context.ActionInfo, "PrivateSendOptionsValidationError", {"unset"});
    return false;
  }
  void Terminate(TCustomActionContext&) override { Ended.Set(); }
  void OnLoaded(TCustomActionContext&) override { throw Exception("no design"); }
  void OnPropertiesChanged(TCustomActionContext&) override { Trace += "changed "; }
  void CleanUp(TCustomActionContext&) override { Trace += "cleaned "; }
  void OpenMailbox(const std::shared_ptr<TMwActionMailboxOpener>& mailbox) override { Mailbox = mailbox; }
  void CloseMailbox(const std::shared_ptr<TMwActionMailboxOpener>&) override { Trace += "closed "; }
  void ReceiveMail(const std::shared_ptr<TMwCustomActionMessage>& message, TCustomActionContext&) override {
    DispatchCall(Mailbox, "OnMailReceived", {message});
  }
  std::string& Trace;
  TEvent Ended;
  std::shared_ptr<TMwActionMailboxOpener> Mailbox;
};

struct TFactory : IBackingObjectFactory {
  std::shared_ptr<TObject> CreateObject(TMwAction&, const TBackingClass& wanted) override {
    if (wanted.Assembly != "Work") throw EBackingAssemblyLoadException("Failed to load Assembly " + wanted.Assembly);
    if (wanted.Name == "Other") return New<TStrings>();
    return New<TBackingObject>(Trace);
  }
  std::string Trace;
};

class TBackedAction : public TMwDotNetBackedAction {
 public:
  CORVANE_CLASS(TBackedAction)
  std::string GetBackingAssemblyName() override { return Assembly; }
  std::string GetBackingClassName() override { return ClassName; }
  std::vector<PropertyDefinition> GetPropertyDefinitions() override {
    return {{.Name = "Task", .Description = "What to do", .Category = "Work", .Alias = "The task"},
            {.Name = "Assembly", .IsHidden = true},
            {.Name = "Recurse", .PropertyType = TMwUserActionPropertyType::ptBoolean, .DefaultValue = "False"}};
  }
  std::string GetTask() { return GetPropertyStore()->ValueAsString("Task"); }
  void SetTask(const std::string& value) { GetPropertyStore()->SetValue("Task", value); }
  void SetTemplate(const std::string& value) { FDescriptionTemplate = value; }
  std::string Assembly = "Work", ClassName = "Worker";
};
// clang-format off
const TClass& TBackedAction::Class() {
  static const TClass& info = Describe<TBackedAction, TMwDotNetBackedAction>("TBackedAction")
      .Title("Backed")
      .StoredAs("action.backed")
      .Published<&TBackedAction::GetTask, &TBackedAction::SetTask>("Task")
      .Published<&TBackedAction::Assembly>("Assembly")
      .Published<&TBackedAction::ClassName>("BackingClass");
  return info;
}
// clang-format on

struct DotNetBacked : Test::TProjectRunTest {
  DotNetBacked() {
    ActionService().RegisterAction<TBackedAction>("Test");
    SetBackingObjectFactory(Factory);
    AssignGlobalErrorReportingProcedure([this](const std::string& message) { Reports += message; });
  }
  ~DotNetBacked() override {
    Instance = nullptr;
    SetBackingObjectFactory(nullptr);
    AssignGlobalErrorReportingProcedure({});
  }
  std::shared_ptr<TFactory> Factory = std::make_shared<TFactory>();
  std::string Reports;
};

TEST_F(DotNetBacked, RunsItsObjectAndReportsWhatGoesWrong) {
  EXPECT_EQ(Run("action.backed task=a"), "> Backed\ndoing a\nok");
  EXPECT_EQ(Reports, "Error occured in OnLoaded action event:\r\nError calling OnLoaded of action : no design");
  EXPECT_EQ(Run("action.backed task=raise"), "> Backed\ndoing raise\n! Error executing Action : raised\nfailed");
  EXPECT_EQ(Run("action.backed task=clr"),
            "> Backed\ndoing clr\n! Error executing Action : broken\n! Source     : Work.dll\n! StackTrace : at Work.Do\nfailed");
  EXPECT_EQ(Run("action.backed assembly=Gone"), "> Backed\n! Failed to load Assembly Gone\nfailed");
  EXPECT_EQ(Run("action.backed backingclass=Other"),
            "> Backed\n! Error executing Action : Action does not implement the IMwCustomAction interface\nfailed");
  SetBackingObjectFactory(nullptr);  // as in a program without such a runtime
  EXPECT_EQ(Run("action.backed"), "> Backed\n! Failed to load Assembly Work\nfailed");
}

TEST_F(DotNetBacked, ATerminateReachesTheObject) {
  EXPECT_THAT(Run("action.backed task=wait",
                  [](TProjectRunner& runner) {
                    AwaitAction(runner);
                    runner.Terminate();
                  }),
              ::testing::AllOf(HasSubstr("! Terminating...\n"), ::testing::EndsWith("failed")));
}

TEST_F(DotNetBacked, KeepsOneObjectUntilItIsUnloaded) {
  auto action = New<TBackedAction>();
  action->Updated();
  action->Updated();
  action->NotifyUnloadPending();
  std::string mail;
  action->SetOnReceivedActionMail([&](const std::shared_ptr<TMwCustomActionMessage>& message, TMwAction&) { mail += message->Name; });
  auto message = New<TMwCustomActionMessage>();
  message->Name = "hello";
  action->SendToAll(message);
  EXPECT_EQ(mail, "hello");
  TMwActionValidationError errors;
  EXPECT_FALSE(action->Validate(errors));
  EXPECT_THAT(TextsOf(errors.Errors), ::testing::ElementsAre("Task: is wrong", "Options: unset"));
  action = nullptr;
  EXPECT_EQ(Factory->Trace, "made changed changed cleaned made closed cleaned ");
}

TEST_F(DotNetBacked, ShowsItsSettingsAsTheyAreDefined) {
  TStrings alias, help;
  auto action = New<TBackedAction>();
  action->GetPropertyAlias(alias);
  action->GetPropertyHelp(help);
  EXPECT_THAT(alias.GetText(), HasSubstr("[Backed]\r\n[Work]\r\nTask=The task\r\n"));
  EXPECT_THAT(help.GetText(), HasSubstr("Task=What to do\r\n"));
  EXPECT_THAT(Run("action.backed logactionproperties=true"),
              ::testing::AllOf(HasSubstr("\nBackingClass = Worker\n"), ::testing::Not(HasSubstr("Assembly = "))));
}

TEST_F(DotNetBacked, DescribesItselfByItsTemplate) {
  auto action = New<TBackedAction>();
  EXPECT_EQ(action->GetDescription(), "Backed");
  action->SetTemplate("{Action Name}: {?Recurse:recursively ?}{Task}{Nobody}");
  action->SetTask("{Recurse}\r\nx");
  EXPECT_EQ(action->GetDescription(), "Backed: {Recurse} x");
  action->GetPropertyStore()->SetValue("Recurse", true);
  EXPECT_EQ(action->GetDescription(), "Backed: recursively {Recurse} x");
}

}  // namespace
}  // namespace Brantex
