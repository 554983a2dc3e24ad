#include "Core/Process/ComparedOutputs.h"

#include <gtest/gtest.h>

namespace Brantex {
namespace {

// S is a variable with the output of a program.
TEST(ComparedOutputs, AreNamedWhereTheTextHasNoLineBreak) {
  const auto isNamed = [](const char* text, const char* language) { return !ComparedOutputs::FindIn(text, language, {"S"}).empty(); };
  const struct {
    const char* Language;
    std::vector<const char*> Named, Right;
  } cases[] = {
      {"JavaScript",
       {"if (S != 'on') f()", "x = 'on' === CVVariables.S;", "S.toLowerCase() == \"on\"", "switch (S) { case 'on': }",
        "var t = sh.Exec('a').StdOut.ReadAll(); if (t == 'on') f();"},
       {"S.trim() == 'on'", "S == 'on\\r\\n'", "S == ''", "S = S.trim(); if (S == 'on') f()", "o.S == 'on'", "T == 'on'", "S == 'on' + end",
        "var t = sh.Exec('a').StdOut.ReadAll().trim(); if (t == 'on') f();", "'on' == S.trim()"}},
      {"VBScript",
       {"If S = \"on\" Then f", "If Trim(S) = \"on\" Then f", "x = S <> \"on\"", "If a And s = \"on\" Then f", "Select Case LCase(S)",
        "(S = \"on\")", "t = RunProcess(\"a\", \"\", True, True, \"\") : If t = \"on\" Then f"},
       {"S = \"on\"", "If a Then S = \"on\"", "If Split(S, vbCrLf)(0) = \"on\" Then f", "If S = \"on\" & vbCrLf Then f",
        "t = Replace(e.StdOut.ReadAll, vbLf, \"\")\nIf t = \"on\" Then f"}},
      {"Python",
       {"if CVVariables.S != 'on': f()", "if CVVariables.S in ('on', 'off'): f()",
        "t = subprocess.check_output(['a', f(1)], text=True)\nif t == 'on': f()",
        "t = subprocess.run(a, capture_output=True).stdout.decode()\nif t == 'on': f()", "t = os.popen('a').read()\nif 'on' == t: f()"},
       {"if CVVariables.S.strip() != 'on': f()", "if 'on' in CVVariables.S: f()",
        "t = subprocess.check_output(['a']).decode().strip()\nif t == 'on': f()", "t = open(a).read()\nif t == 'on': f()"}}};
  for (const auto& [language, named, right] : cases) {
    for (const char* text : named) EXPECT_TRUE(isNamed(text, language)) << text;
    for (const char* text : right) EXPECT_FALSE(isNamed(text, language)) << text;
  }
}

}  // namespace
}  // namespace Brantex
