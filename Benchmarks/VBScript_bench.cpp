/*
 * Times the VBScript engine on short loops of one kind of statement each, and on compiling. A loop
 * body is put into a Main that is compiled once, so the passes measure its execution alone.
 */
#include <benchmark/benchmark.h>

#include "Core/Scripting/VBScript/VBScript.h"

// A million simple assignments should take well under a second: 1,000 of them at most 300 microseconds.
namespace Brantex {
namespace {

void Run(benchmark::State& state, const std::string& body) {
  TVBScript script;
  // The bodies share these variables. a(9) has the indexes 0 to 9, which is what i Mod 10 gives.
  script.Compile(
      {{"benchmark", "Function Twice(ByVal n)\nTwice = n * 2\nEnd Function\nSub Main\nDim i, x, s, a(9)\n" + body + "\nEnd Sub"}});
  std::vector<TVariant> none;
  for (auto _ : state) script.Call("Main", none);
}

void Assignments(benchmark::State& state) { Run(state, "For i = 1 To 1000 : x = i : Next"); }
BENCHMARK(Assignments);

// Stores for even i alone, so a(1) stays empty and counts as 0: i = 12 puts 12 into a(2).
void ArraysAndConditions(benchmark::State& state) { Run(state, "For i = 1 To 1000 : If i Mod 2 = 0 Then a(i Mod 10) = a(1) + i\nNext"); }
BENCHMARK(ArraysAndConditions);

void Calls(benchmark::State& state) { Run(state, "For i = 1 To 1000 : x = Twice(i) : Next"); }
BENCHMARK(Calls);

// s is local to Main and starts empty in each call, growing to 1,000 characters. The start
// position runs from 1 to 6.
void Texts(benchmark::State& state) { Run(state, "For i = 1 To 1000 : s = s & Mid(\"abcdef\", i Mod 6 + 1, 1) : Next"); }
BENCHMARK(Texts);

void Compile(benchmark::State& state) {
  std::string text;
  for (int i = 0; i < 100; ++i) text += "Sub S" + std::to_string(i) + "(a, b)\nDim c\nIf a > b Then c = a Else c = b & \"x\"\nEnd Sub\n";
  // A new engine for each pass, so nothing compiled before is at hand.
  for (auto _ : state) TVBScript().Compile({{"benchmark", text}});
}
BENCHMARK(Compile);

}  // namespace
}  // namespace Brantex
