#include "Core/Process/ComparedOutputs.h"

#include <algorithm>
#include <set>

#include "Core/Utils/RegularExpressions.h"
#include "Platform/Text.h"

namespace Brantex::ComparedOutputs {
namespace {

// A pattern in which capitals stand for others.
TRegularExpression Form(std::string pattern, const std::vector<std::pair<std::string, std::string>>& parts) {
  for (const auto& [name, part] : parts) pattern = Text::Replace(pattern, name, part);
  return TRegularExpression(pattern, {RegExOption::MultiLine, RegExOption::IgnoreCase});
}

// STATE = sh.Exec("...").StdOut.ReadAll(), but nothing that takes the line break away, such as trim().
const TRegularExpression& Filling(bool isPython) {
  static const std::pair<std::string, std::string> variable{"VAR =", R"((?<!\w)(\w+)\s*=(?!=)(?:(?!\s:\s)[^;\n=])*)"},
      call{"CALL", R"((?:\((?:[^()\n]|\((?:[^()\n]|\([^()\n]*\))*\))*\)))"}, decode{"DECODE", R"((?:\.decode\([^)\n]*\))?)"};
  static const TRegularExpression inPython = Form(R"(VAR =\b(?:check_outputCALL|popenCALL\.read\(\)|runCALL\.stdout)DECODE\s*(?:[;#]|$))",
                                                  {variable, call, decode}),
                                  inOthers =
                                      Form(R"(VAR =\b(?:StdOut\.ReadAll(?:\(\))?|RunProcessCALL)\)*\s*(?:[;:'/]|$))", {variable, call});
  return isPython ? inPython : inOthers;
}

// STATE == "running", in all forms that a language has. The first group is the variable as it stands there.
std::vector<TRegularExpression> Comparing(const std::string& names, const std::string& language) {
  const bool isVBScript = Text::Same(language, "VBScript");
  const std::string variable = R"((?<![\w$."'])((?:CV\w+\.)?(?:)" + names + R"())(?!\w))";
  const std::vector<std::pair<std::string, std::string>> parts = {
      {"TEXT", R"((?:"(?:(?!\\[rn])[^"\r\n])+"|'(?:(?!\\[rn])[^'\r\n])+')(?!\s*[+&]))"},
      // whose letters may be changed before; VBScript's Trim only takes blanks away
      {"VAR",
       isVBScript ? R"((?:\b(?:LCase|UCase|Trim)\(\s*)*)" + variable : variable + R"((?:\.\w*(?:lower|upper)\w*\(\))?(?!\s*[.(\[]))"}};
  std::vector<TRegularExpression> forms;
  for (const char* form : isVBScript ? std::vector{R"((?:\b(?:If|ElseIf|While|Until|And|Or|Not)\s+|[(,=]\s*)VAR[\s)]*=\s*TEXT)",
                                                   R"(VAR[\s)]*<>\s*TEXT)", R"(TEXT\s*(?:=|<>)\s*VAR)", R"(\bSelect\s+Case\s+VAR)"}
                                     : std::vector{R"(VAR\s*[!=]==?\s*TEXT)", R"(VAR\s*(?:not\s+)?in\s*[(\[{]\s*TEXT)",
                                                   R"(TEXT\s*[!=]==?\s*VAR)", R"(\bswitch\s*\(\s*VAR\s*\))"})
    forms.push_back(Form(form, parts));
  return forms;
}

// Those that the script doesn't change before it compares them.
std::vector<std::string> Unchanged(const std::string& script, const std::vector<std::string>& project,
                                   const std::vector<std::string>& own) {
  std::set<std::string> names(project.begin(), project.end());
  names.insert(own.begin(), own.end());
  std::erase_if(names, [&](const std::string& name) {
    const TRegularExpression given = Form(R"((?:^|[;:{}]|\b(?:var|let|const|Then|Else))\s*(?:CV\w+\.)?VAR\s*=(?!=))", {{"VAR", name}});
    return given.Matches(script).size() > size_t(std::ranges::count(own, name));
  });
  return {names.begin(), names.end()};
}

}  // namespace

std::vector<std::string> FilledByPrograms(const std::string& script, const std::string& language) {
  std::vector<std::string> names;
  for (const TMatch& match : Filling(Text::Same(language, "Python")).Matches(script)) names.push_back(match.GroupValue(1));
  return names;
}

std::vector<TFinding> FindIn(const std::string& script, const std::string& language, const std::vector<std::string>& outputs) {
  const std::vector<std::string> compared = Unchanged(script, outputs, FilledByPrograms(script, language));
  if (compared.empty() || Text::Same(language, "PowerShell")) return {};
  static const TRegularExpression comment(R"(^\s*(?:'|//|#|Rem\b))", {RegExOption::IgnoreCase});
  std::vector<TFinding> found;
  for (const TRegularExpression& form : Comparing(Text::Join(compared, "|"), language)) {
    for (const TMatch& match : form.Matches(script)) {
      const size_t line = script.rfind('\n', match.ByteStart()) + 1;
      if (comment.IsMatch(script.substr(line, match.ByteStart() - line))) continue;
      const std::string name = match.GroupValue(1);
      const std::string how = Text::Same(language, "VBScript") ? "Split(" + name + ", vbCrLf)(0)"
                              : Text::Same(language, "Python") ? name + ".strip()"
                                                               : name + ".trim()";
      found.push_back({name + " ends with a line break, as programs write it: compare " + how, match.ByteStart()});
    }
  }
  return found;
}

}  // namespace Brantex::ComparedOutputs
