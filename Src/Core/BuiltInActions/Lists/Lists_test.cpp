/*
 * Runs small projects written as text and compares their logs and variables with what is expected.
 * In a log "> " opens a step, "! " an error and "? " a warning, and the last line is ok or failed.
 * Cases that use RunWithLists find an empty queue Q and an empty stack S, and see only the log of
 * their own steps. Expected texts are exact in many places, so a changed message in the list
 * actions shows up here.
 */
#include "Core/Actions/TestProjectRun.h"

namespace Brantex {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;
using ::testing::Not;

struct TListsTest : TProjectRunTest {
  // The define steps are silenced, so that they add just their two description lines, which
  // RunWithLists cuts off. E is there for the loop that tests for emptiness.
  const std::string Defined = R"(
variable name=X
variable name=Y
variable name=E
action.stack-queue.define listname=Q suppressstatusmessages=true
  list listtype=ltQueue
action.stack-queue.define listname=S suppressstatusmessages=true
  list listtype=ltStack
)";
  // The callback gets the runner while the project is running, which lets a test stop it halfway.
  std::string RunWithLists(const std::string& actions, const std::function<void(TProjectRunner&)>& meanwhile = {}) {
    const std::string head = "> Define queue [Q]\n> Define stack [S]\n", log = Run(Defined + actions, meanwhile);
    EXPECT_THAT(log, ::testing::StartsWith(head));
    // A log shorter than the head would make substr throw. With the smaller of the two sizes it
    // gives an empty text, and the failed expectation above tells what happened.
    return log.substr(std::min(head.size(), log.size()));
  }
};

TEST_F(TListsTest, ItemsArePushedLookedAtAndTakenAway) {
  // X is empty at first, so the second push adds only the line, shortened to 20 characters in the
  // message, and the third adds nothing. The insert doesn't expand, so the text %X% itself goes to
  // the front and is popped first. One, two and the long line remain, which makes the count 3.
  EXPECT_EQ(
      RunWithLists(R"(
action.stack-queue.push listname=q item="one\n\ntwo" addmultipleitems=true
action.stack-queue.push listname=Q item="%X%a line of thirty characters"
action.stack-queue.push listname=Q item=%X%
action.stack-queue.insert listname=Q item=%X% index=0 expandvars=false
action.stack-queue.logitems listname=Q
action.stack-queue.pop listname=Q savetovariable=X
action.stack-queue.peek listname=Q savetovariable=Y expandvars=true
action.stack-queue.count listname=Q savetovariable=Y
action.stack-queue.clear listname=Q
)"),
      "> Push items on Queue [Q]\nPushed: 3 items\n> Push items on Queue [Q]\nPushed: a line of thirty cha...\n> Push items on Queue [Q]\n"
      "> Insert item into Queue [Q]\nAdded (at index 0): %X%\n> Log items on Queue [Q]\n%X%\r\none\r\ntwo\r\na line of thirty characters\n"
      "> Pop item from Queue [Q]\nItem popped: %X%\n> Peek item from Queue [Q]\nItem peeked: one\n> Count items on Queue [Q]\nItems in Queue: 3\n"
      "> Clear Queue [Q]\nQueue cleared\nok");
  // Peek has put "one" in Y before; the count replaces it.
  EXPECT_EQ(Variable("Y"), "3");
}

TEST_F(TListsTest, TestsFailAsTheyAreTold) {
  // The first check fails by its default condition and the first search finds Item for ITEM, so
  // both need ignorefailure for the run to go on. The last step has none and ends it as failed.
  EXPECT_EQ(
      RunWithLists(R"(
action.stack-queue.isempty listname=S savetovariable=X ignorefailure=true
action.stack-queue.isempty listname=S failifcondition=lfFailIfNotEmpty
action.stack-queue.push listname=S item=Item
action.stack-queue.isempty listname=S failifcondition=lfDontFail savetovariable=Y
action.stack-queue.contains listname=S containsvalue=ITEM ignorefailure=true
action.stack-queue.contains listname=S containsvalue=Ite savetovariable=Y
action.stack-queue.contains listname=S containsvalue=item failifcondition=lcFailIfNotContains
action.stack-queue.contains listname=S containsvalue=Ite failifcondition=lcFailIfNotContains
)"),
      "> Check emptiness of Stack [S]\nStack is empty\n> Check emptiness of Stack [S]\nStack is empty\n> Push items on Stack "
      "[S]\nPushed: Item\n"
      "> Check emptiness of Stack [S]\nStack is not empty\n> Stack Contains [S]\n! Stack contains : ITEM\n> Stack Contains [S]\nStack does not contain : Ite\n"
      "> Stack Contains [S]\nStack contains : item\n> Stack Contains [S]\n! Stack does not contain : Ite\nfailed");
  // X is set although its step failed. Y gets False twice: the stack isn't empty, and Ite is only
  // a part of Item.
  EXPECT_EQ(Variable("X") + Variable("Y"), "TrueFalse");
}

TEST_F(TListsTest, ItemsAreFoundWhateverTheirCase) {
  // The accented letter lies outside ASCII, so a comparison that folds only A to Z would not find
  // it.
  EXPECT_THAT(
      RunWithLists("action.stack-queue.push listname=Q item=CAF\u00c9\naction.stack-queue.contains listname=Q containsvalue=caf\u00e9 "
                   "failifcondition=lcFailIfNotContains"),
      EndsWith("Queue contains : caf\u00e9\nok"));
  // A line break at the end of the wanted value doesn't count.
  EXPECT_THAT(RunWithLists("action.stack-queue.push listname=Q item=main\naction.stack-queue.contains listname=Q containsvalue=\"main\\n\" "
                           "failifcondition=lcFailIfNotContains"),
              EndsWith("ok"));
}

TEST_F(TListsTest, FailuresSayWhatWentWrong) {
  // Pop with waittime=5 stands in no parallel group and so reports missing items, not a timeout.
  // The define of Z has neither a child list nor isqueue, so nothing has made a list object for
  // it.
  const struct {
    const char *Action, *Lines;
  } cases[] = {
      {"action.stack-queue.pop", "! List name is not set\n"},
      {"action.stack-queue.pop listname=none", "! List object not found: none\n"},
      {"action.stack-queue.pop listname=Q waittime=5", "! Pop operation failed\n! No items in the list.\n"},
      {"action.stack-queue.peek listname=Q", "! Peek operation failed\n! No items in the list\n"},
      {"action.stack-queue.insert listname=Q item=a index=x", "! Invalid index: x\n! 'x' is not a valid integer value\n"},
      {"action.stack-queue.insert listname=S item=a index=1", "! Stack operation failed:\n! List index out of bounds (1)\n"},
      {"action.stack-queue.define", "! List name is blank\n"},
      {"action.stack-queue.define listname=Z", "! List object is nil - have you set the list name?\n"},
      {"action.stack-queue.define listname=\"a b\"\n  list listtype=ltStack", "! List names cannot contain spaces.\n"},
      {"action.stack-queue.iterator listname=Q", "! The Variable name hasn't been set.\n"},
      {"action.stack-queue.iterator listname=none mwvariable=X", "! List object not found: none\n"},
      {"action.stack-queue.iterator listname=Q mwvariable=X failifnoiterations=true",
       "Stack/Queue is empty.\n! No iterations done and Fail if no Iterations is set.\n"},
  };
  // The line break in front makes the expected text start at the beginning of a log line, and the
  // streamed action tells which case failed.
  for (const auto& c : cases) EXPECT_THAT(RunWithLists(c.Action), EndsWith("\n" + std::string(c.Lines) + "failed")) << c.Action;
}

TEST_F(TListsTest, AStepMeansWhatItsOwnListOrBranchHasDefinedLast) {
  const std::string define = "action.stack-queue.define listname=Q\n", list = "list listtype=ltQueue\n";
  // Four lists are called Q or share its name in turn: the main one holds main, the target Other
  // fills its own with other, and the first branch fills its own with branch. The target User has
  // none and gets that of the branch which calls it. The second branch is delayed until the first
  // has defined its list, and must still pop main, which leaves the main queue with 0 items.
  const std::string log = Run("variable name=X\nvariable name=Z\n" + define + "  " + list +
                              "action.stack-queue.push listname=Q item=main\n"
                              "action.target.execute actionlistid={O}\n"
                              "action.group.parallel\n"
                              "  action.group\n"
                              "    " +
                              define + "      " + list +
                              "    action.stack-queue.push listname=Q item=branch\n"
                              "    action.target.execute actionlistid={U}\n"
                              "  action.group\n"
                              "    action.delay delay=300\n"
                              "    action.stack-queue.pop listname=Q savetovariable=Z\n"
                              "    action.group description=\"other branch: %Z%\"\n"
                              "action.stack-queue.count listname=Q\n"
                              "target name=Other targetid={O}\n"
                              "  " +
                              define + "    " + list +
                              "  action.stack-queue.push listname=Q item=other\n"
                              "target name=User targetid={U}\n"
                              "  variable name=Y\n"
                              "  action.stack-queue.iterator listname=Q mwvariable=X\n"
                              "    action.group description=\"called by the branch: %X%\"\n");
  // The branches run side by side, so their lines are looked for singly and not as one text in a
  // fixed order.
  EXPECT_THAT(
      log, AllOf(HasSubstr("> called by the branch: branch\n"), HasSubstr("> other branch: main\n"), HasSubstr("Items in Queue: 0\nok")));
}

TEST_F(TListsTest, TheListsOfARunStartEmpty) {
  // The first two steps stand before any define and get the stack, the earlier of the two
  // definitions. They write the name as A and as a, and mean the same list.
  const std::string text = R"(
action.stack-queue.push listname=A item=x
action.stack-queue.count listname=a
action.stack-queue.define listname=A
  list listtype=ltStack
action.stack-queue.define listname=A
  list listtype=ltQueue
)";
  const std::string log =
      "> Push items on Stack [A]\nPushed: x\n> Count items on Stack [A]\nItems in Stack: 1\n> Define stack [A]\nStack [A] defined\n"
      "> Define queue [A]\nQueue [A] defined\nok";
  EXPECT_EQ(Run(text), log);
  Instance->ResetVariables();
  // The first run ends with A as a queue. The second must begin with the stack again and count 1
  // item, not 2.
  EXPECT_EQ(RunAgain(), log);
}

TEST_F(TListsTest, AnIteratorTakesWhatItsChildrenPush) {
  // The first pass takes 1 and pushes 3 behind 2; the second takes 2 and leaves the loop, so 3
  // stays. The next round of the for loop takes 3 and then finds the queue empty. That is no
  // failure in spite of failifnoiterations, because this round had an item.
  EXPECT_EQ(
      RunWithLists(R"(
action.stack-queue.push listname=Q item="1\n2" addmultipleitems=true suppressstatusmessages=true
action.forloop mwvariable=Y fromvalue=1 tovalue=2 loopvalueinlogtitle=false suppressstatusmessages=true
  action.stack-queue.iterator listname=Q mwvariable=X failifnoiterations=true ignorefailure=true
    action.group description=%X%
    action.ifthen lhsstoragestring=%X% operatorsstoragestring="=" rhsstoragestring=1 suppressstatusmessages=true description=if resultinlogtitle=false
      action.stack-queue.push listname=Q item=3 suppressstatusmessages=true
    action.ifthen lhsstoragestring=%X% operatorsstoragestring="=" rhsstoragestring=2 suppressstatusmessages=true description=if resultinlogtitle=false
      action.loop.exit
)"),
      "> Push items on Queue [Q]\n> For [ Y ] = [ 1 ] To [ 2 ]\n> Iterate Queue [Q]\n> 1\n> if\n> Push items on Queue [Q]\n> if\n> Iterate "
      "Queue [Q]\n> 2\n> if\n"
      "> if\n> Exit Loop\n> For [ Y ] = [ 1 ] To [ 2 ]\n> Iterate Queue [Q]\n> 3\n> if\n> if\n> Iterate Queue [Q]\nStack/Queue is empty.\n"
      "> For [ Y ] = [ 1 ] To [ 2 ]\nok");
}

// Pop and the iterator must give the same result. The doubled percent signs keep %Z% unexpanded in
// the push, and it becomes z when the item is taken. The value of Y has to come through as plain
// text.
TEST_F(TListsTest, WhatAnItemHasFromOutsideIsNoCommandWhenItIsExpanded) {
  for (const char* taken : {"pop listname=Q savetovariable=X expandvars=true", "iterator listname=Q mwvariable=X expandvariables=true"}) {
    Open(Defined + "action.stack-queue.push listname=Q item=\"%%Z%%/%Y%\"\naction.stack-queue." + taken +
         "\nvariable name=Z defaultvalue=z\n");
    const PVariableNameSpace names = Instance->GetProject()->GetVariables();
    // The origin is given together with the value, since the test is about what becomes of it.
    names->SetVariableValue("Y", {"$(rm x)", TOrigin::Outside});
    EXPECT_THAT(RunAgain(), EndsWith("ok"));
    EXPECT_EQ(Variable("X"), "z/$(rm x)") << taken;
    // One part from outside is enough for the whole result to count as coming from outside.
    EXPECT_EQ(names->ResolveVariable("X")->GetOrigin(), TOrigin::Outside) << taken;
  }
}

TEST_F(TListsTest, AnIteratorNeedsNoVariableThatIsThere) {
  // Execute runs three times, for 1, for 2 and for the empty queue, but the warning stands in the
  // log once. The children run for both items all the same.
  EXPECT_EQ(RunWithLists(R"(
action.stack-queue.push listname=Q item="1\n2" addmultipleitems=true suppressstatusmessages=true
action.stack-queue.iterator listname=Q mwvariable=none
  action.group description=in
)"),
            "> Push items on Queue [Q]\n> Iterate Queue [Q]\n? Variable none is not defined or in scope.\n> in\n> Iterate Queue [Q]\n> in\n"
            "> Iterate Queue [Q]\nStack/Queue is empty.\nok");
}

TEST_F(TListsTest, OlderProjectsNameTheIteratorOtherwise) {
  EXPECT_EQ(TSerializationRegistry::FindClassByClassName("TListIteratorAction"),
            TSerializationRegistry::FindClassByClassName("TStackQueueIteratorAction"));
  // The comparison above would also hold if neither name were known and both gave null.
  EXPECT_NE(TSerializationRegistry::FindClassByClassName("TListIteratorAction"), nullptr);
}

TEST_F(TListsTest, BranchesWaitForEachOthersItems) {
  // In the first group pop starts on an empty queue and gets what the producer pushes after its
  // delay. In the second nobody pushes, so the wait of one second runs out and the run fails.
  std::string log = RunWithLists(R"(
action.group.parallel
  action.stack-queue.pop listname=Q waittime=30 savetovariable=X
  action.group description=producer
    action.delay delay=50
    action.stack-queue.push listname=Q item=ready
action.group.parallel description=second
  action.stack-queue.pop listname=Q waittime=1
  action.group description=other
)");
  EXPECT_THAT(log, HasSubstr("Item popped: ready\n"));
  EXPECT_THAT(log, HasSubstr("! Pop operation failed\n! Timeout occured while waiting on the list\n"));
  EXPECT_THAT(log, EndsWith("failed"));

  // Stopping the run must also end a pop that would wait an hour. The limit of 60 seconds is wide
  // enough for a slow machine and still far below 3600.
  const auto start = std::chrono::steady_clock::now();
  log = RunWithLists(
      "action.group.parallel\n  action.stack-queue.pop listname=Q waittime=3600 savetovariable=X\n"
      "  action.variable.set variablename=Y newvalue=begun\n",
      [this](TProjectRunner& runner) {
        // Y shows that the group has started. The wait in the condition sets the pace of the loop,
        // and ends it if the run is over before Y is set.
        while (Variable("Y") != "begun" && !runner.WaitForCompletion(5)) {
        }
        // Gives the other branch time to get into its wait, as nothing in the log or the variables
        // shows that it has.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        runner.Stop();
      });
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60));
  EXPECT_THAT(log, Not(HasSubstr("Item popped")));
  EXPECT_THAT(log, EndsWith("failed"));
}

TEST_F(TListsTest, PasswordsInItemsAreNotLogged) {
  // The password gets into the list by push and by insert, and each later step would have a reason
  // to print an item or the value it looks for.
  Open("variable name=PW variabletype=btPassword defaultvalue=hidden\n" + Defined + R"(
action.stack-queue.push listname=Q item="my %PW%"
action.stack-queue.insert listname=Q item="%PW% too" index=0 expandvars=true
action.stack-queue.logitems listname=Q
action.stack-queue.contains listname=Q containsvalue="my %PW%" failifcondition=lcDontFail
action.stack-queue.peek listname=Q
action.stack-queue.pop listname=Q savetovariable=PW
)");
  const std::string log = RunAgain();
  EXPECT_THAT(log, Not(HasSubstr("hidden")));
  EXPECT_THAT(log, EndsWith("ok"));
  // Only the log hides the password: the item inserted at index 0 is popped first and has the real
  // text.
  EXPECT_EQ(Variable("PW"), "hidden too");
}

// The items are a, b, b, and the try block is repeated once. Only the item being worked on at the
// failure comes back. If the loop was already over, the second try finds nothing and the letters
// are abb. If the steps pushed a back themselves, the queue is b, b, a at the second try, which
// gives abba and no second copy of a.
TEST_F(TListsTest, AnotherTryFindsWhatTheFailedOneHasTaken) {
  const std::string fill = "action.stack-queue.push listname=Q addmultipleitems=true item=\"a\\nb\\nb\"\n";
  // With Y empty, %X%%Y% is b at the first b, so Y becomes 1 and the step raises. From then on the
  // text is b1 and the condition no longer holds.
  const auto workOn = [](const std::string& indent) {  // fails once, at the first b
    return indent + "action.group description=\"take %X%\"\n" + indent + "action.ifthen value1=%X%%Y% value2=b\n" + indent +
           "  action.variable.set variablename=Y newvalue=1\n" + indent + "  action.raise exceptionmessage=x\n";
  };
  // Joins the letters behind "> take ", which is 7 characters long, in the order in which both
  // tries worked on them.
  const auto taken = [&](const std::string& steps) {
    std::string all;
    for (const std::string& line : Text::SplitLines(
             RunWithLists(fill + "action.try maxretryattempts=1 retrypauseinterval=0\n" + steps + "action.catch\naction.end\n"))) {
      if (line.starts_with("> take ")) all += line.substr(7);
    }
    return all;
  };
  // The first try takes a and fails at b. The second gets that b again and then the other one;
  // without the return it would be abb.
  EXPECT_EQ(taken("  action.stack-queue.iterator listname=Q mwvariable=X\n" + workOn("    ")), "abbb");
  // The same with pop in a while loop, where the test for emptiness comes before the pop in each
  // round.
  EXPECT_EQ(taken("  action.while\n    action.stack-queue.isempty listname=Q savetovariable=E failifcondition=lfDontFail\n"
                  "    action.ifthen value1=%E% value2=True\n      action.loop.exit\n"
                  "    action.stack-queue.pop listname=Q savetovariable=X\n" +
                  workOn("    ")),
            "abbb");
  // What fails behind the work on an item doesn't bring it back.
  EXPECT_EQ(
      taken(
          "  action.stack-queue.iterator listname=Q mwvariable=X\n    action.group description=\"take %X%\"\n"
          "  action.ifthen value1=%Y% value2=\"\"\n    action.variable.set variablename=Y newvalue=1\n    action.raise exceptionmessage=x\n"),
      "abb");
  // Who puts it back himself has it once.
  EXPECT_EQ(taken("  action.stack-queue.pop listname=Q savetovariable=X\n  action.group description=\"take %X%\"\n"
                  "  action.ifthen value1=%Y% value2=\"\"\n    action.variable.set variablename=Y newvalue=1\n"
                  "    action.stack-queue.push listname=Q item=%X%\n    action.raise exceptionmessage=x\n"
                  "  action.stack-queue.iterator listname=Q mwvariable=X\n    action.group description=\"take %X%\"\n"),
            "abba");
}

}  // namespace
}  // namespace Brantex
