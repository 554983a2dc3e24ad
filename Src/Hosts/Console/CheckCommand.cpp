#include <algorithm>
#include <cstdio>

#include "Core/ProjectCheck.h"
#include "Core/ReturnCodes.h"
#include "Hosts/Console/Commands.h"

namespace Brantex {

int CheckProject(const TArguments& arguments) {
  TReadingProblems problems;
  PApplicationInstance instance = NewApplicationInstance(false);
  OpenProject(*instance, arguments.ProjectFile, TProjectLogMode::DontLoad, problems);
  instance->ResetVariables();
  for (const TProjectProblem& problem : CheckProject(instance)) {
    auto line = problems.Lines.find(problem.Action.get());
    problems.Items.push_back({{line == problems.Lines.end() ? 0 : line->second, 0}, true, problem.ToText()});
  }
  std::ranges::stable_sort(problems.Items, {}, [](const auto& item) { return item.Place.Line; });
  if (problems.Items.empty()) return std::printf("%s is in order.\n", NameOf(arguments.ProjectFile).c_str()), rcOK;
  const std::string text = problems.ToText(NameOf(arguments.ProjectFile));
  std::printf("%s\n", text.c_str());
  if (text.find(" names no variable") != text.npos)
    std::printf("A project declares its variables: variable, begin, name = NAME, end, each in a line of its own.\n");
  if (text.find(" has no property ") != text.npos) std::printf("\"corvane actions\" with the name of a type shows its properties.\n");
  return rcValidationError;
}

}  // namespace Brantex
