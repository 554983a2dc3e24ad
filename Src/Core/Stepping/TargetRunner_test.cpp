#include "Core/Stepping/TestRun.h"

namespace Brantex {
namespace {

using TTargetRunnerTest = TRunTest;

TEST_F(TTargetRunnerTest, TheRunFollowsTheActionsThroughLoopsTryBlocksStopsAndExits) {
  const struct {
    const char *List, *Trace;
  } cases[] = {
      {"a group(b c) d", "a b c d ok"},
      {"a fail b", "a fail failed"},
      {"a fail! b", "a fail b ok"},
      {"loop*3(a) b", "a a a b ok"},
      {"loop*2(loop*2(a) b) c", "a a b a a b c ok"},

      {"try(a fail b) catch(c) end d", "a fail catch c d ok"},
      {"try(a) catch(c) end d", "a d ok"},
      {"try(a) catch(c) finally(f) end d", "a f d ok"},
      {"try(fail) finally(f) end d", "fail f failed"},
      {"try(fail) catch(fail) finally(f) end d", "fail catch fail f failed"},
      {"try(try(fail) finally(f) end b) catch(c) end d", "fail f catch c d ok"},
      {"try(a) finally(fail f) end d", "a fail failed"},
      {"try(fail) finally(try(fail) catch(c) end f) end d", "fail fail catch c f failed"},

      {"try*2(a fail) catch(c) end d", "a fail a fail a fail catch c d ok"},
      {"loop*2(try*1(a fail) catch(c) end) d", "a fail a fail catch c a fail a fail catch c d ok"},
      {"try*2(a) finally(fail) end", "a fail failed"},  // the protected part had succeeded

      {"a stop+ b", "a stop+ ok"},
      {"a stop- b", "a stop- failed"},
      {"try(stop+ b) catch(c) finally(f) end d", "stop+ f ok"},
      {"try(stop-) catch(c) finally(f g) end d", "stop- f g failed"},
      {"try(try(stop+) finally(f) end b) finally(g) end d", "stop+ f g ok"},

      {"a exit b", "a exit ok"},
      {"loop*3(try(a exit b) catch(c) finally(f) end d) e", "a exit f ok"},
      {"try(exit) finally(try(a) finally(b) end c) end d", "exit a b c ok"},  // a whole block on the way out

      // The failure outlives the exit: what lies around the block goes on where it was.
      {"try*1(try(fail) finally(exit) end) finally(f) end", "fail exit fail exit f failed"},
      {"loop*2(try(try(fail) finally(exit) end) catch(c) end) d", "fail exit catch c fail exit catch c d ok"},
      // Loops that a failure has left begin anew.
      {"loop*3(try(try(fail) catch(loop*2(a fail)) end) catch(c) end) d",
       "fail catch a fail catch c fail catch a fail catch c fail catch a fail catch c d ok"},

      {"loop*3(a break b) c", "a break c ok"},
      {"loop*2(loop*3(a break) b) c", "a break b a break b c ok"},
      {"loop*3(try(try(break) finally(f) end x) finally(g) end) fail c", "break f g fail failed"},
      {"loop*2(try(fail) catch(break) finally(f) end x) d", "fail catch break f d ok"},
      {"loop*2(try(a) finally(break x) end x) d", "a break d ok"},
      {"try(fail) finally(loop*2(try(break) finally(f) end x) g) end d", "fail break f g failed"},
      {"loop*2(try(try(break) finally(fail) end) catch(c) end b) d", "break fail catch c b break fail catch c b d ok"},
      {"loop*2(try(break) finally(exit f) end x) d", "break exit ok"},
      {"try(loop*2(break)) catch(c) end fail d", "break fail failed"},
      {"loop*2(try(fail) finally(break) end) d", "fail break failed"},  // leaving the loop does not undo the failure
  };
  for (const auto& c : cases) EXPECT_EQ(Run(c.List), c.Trace) << c.List;
}

}  // namespace
}  // namespace Brantex
