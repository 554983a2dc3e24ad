#include "Core/Process/ComparedOutputs.h"

#include <algorithm>

#include "Core/Utils/RegularExpressions.h"
#include "Platform/Text.h"

namespace Brantex::ComparedOutputs {

static const RegExOptions kOptions{RegExOption::MultiLine, RegExOption::IgnoreCase};

// STATE = sh.Exec("...").StdOut.ReadAll(), but nothing that takes the line break away, such as trim().
std::vector<std::string> FilledByPrograms(const std::string& script) {
  static const TRegularExpression filling(
      R"re((?<!\w)(\w+)\s*=(?!=)(?:(?!\s:\s)[^;\n=])*\b)re"
      R"re((?:StdOut\.ReadAll(?:\(\))?|(?:RunProcess|check_output)(?&call)|popen(?&call)\.read\(\)|run(?&call)\.stdout))re"
      R"re((?:\.decode(?&call))?\)*\s*(?:[;:#'/]|$)(?(DEFINE)(?<call>\((?:[^()\n]++|(?&call))*\))))re",
      kOptions);
  std::vector<std::string> names;
  for (const TMatch& match : filling.Matches(script)) names.push_back(match.GroupValue(1));
  return names;
}

std::vector<FromWindows::TFinding> FindIn(const std::string& script, const std::string& language, const std::vector<std::string>& outputs) {
  const std::vector<std::string> filled = FilledByPrograms(script);
  if (Text::Same(language, "PowerShell") || (filled.empty() && outputs.empty())) return {};
  static const std::string text = R"re((?:"(?:(?!\\[rn])[^"\r\n])+"|'(?:(?!\\[rn])[^'\r\n])+')(?!\s*[+&]))re",
                           name = R"re((?<![\w$."'])((?:CV\w+\.)?(\w++)))re",             // as it stands there, and alone
      variable = R"re((?|\b(?:[LU]Case|Trim)\(\s*)re" + name + R"re([\s)]*|)re" + name +  // VBScript's Trim only takes blanks away
                 R"re((?:\.\w*(?:lower|upper)\w*\(\))?(?!\s*[.(\[])\s*))re";
  static const TRegularExpression comparing("(?|" + variable + R"re((?:[!=]==?|<>|(?:not\s+)?in\s*[(\[{])\s*)re" + text +
                                                R"re(|(?:\b(?:If|ElseIf|While|Until|And|Or|Not)\s+|[(,=]\s*))re" + variable +
                                                R"re(=\s*)re" + text + "|" + text + R"re(\s*(?:[!=]==?|<>|=)\s*)re" + variable +
                                                R"re(|\b(?:switch\s*\(|Select\s+Case\b)\s*)re" + variable + ")",
                                            kOptions),
      giving(R"((?:^|[;:{}]|\b(?:var|let|const|Then|Else))\s*(?:CV\w+\.)?(\w+)\s*=(?!=))", kOptions);
  std::vector<FromWindows::TFinding> found;
  for (const TMatch& match : comparing.Matches(script)) {
    const auto isSame = [own = match.GroupValue(2)](const std::string& other) { return Text::Same(other, own); };
    const auto byPrograms = std::ranges::count_if(filled, isSame);
    if ((byPrograms == 0 && std::ranges::none_of(outputs, isSame)) || FromWindows::IsInComment(script, match.ByteStart())) continue;
    const std::vector<TMatch> given = giving.Matches(script);
    if (std::ranges::count_if(given, [&](const TMatch& each) { return isSame(each.GroupValue(1)); }) > byPrograms) continue;
    const std::string written = match.GroupValue(1), how = Text::Same(language, "VBScript") ? "Split(" + written + ", vbCrLf)(0)"
                                                           : Text::Same(language, "Python") ? written + ".strip()"
                                                                                            : written + ".trim()";
    found.push_back({.Text = written + " ends with a line break, as programs write it: compare " + how, .At = match.ByteStart()});
  }
  return found;
}

}  // namespace Brantex::ComparedOutputs
