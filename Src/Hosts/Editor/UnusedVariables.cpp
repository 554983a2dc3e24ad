#include "Hosts/Editor/UnusedVariables.h"

#include "Core/Actions/FlowControl/IncludeProjectAction.h"
#include "Core/Actions/Target.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/VariableSense/References.h"
#include "Hosts/Editor/Document.h"
#include "Hosts/Editor/ProjectTexts.h"

namespace Brantex {
namespace {

bool SharesVariables(const PProject& project) {
  bool shares = false;
  auto lists = project->GetActionLists();
  for (int i = 0; i < lists->GetCount(); ++i) {
    ForEachAction(lists->GetListByIndex(i)->GetRootAction(), [&](const PAction& action) {
      auto include = dynamic_cast<TIncludeProjectAction*>(action.get());
      shares |= include && include->ShareHostVariableNameSpace;
    });
  }
  return shares;
}

}  // namespace

std::set<std::string, Text::LessNoCase> UnusedVariables(const PProject& project) {
  std::set<std::string, Text::LessNoCase> unused;
  if (SharesVariables(project)) return unused;
  for (const PVariable& variable : project->GetVariables()->Variables()) {
    if (variable->GetVariableScope() == TVariableScope::vtProject && !variable->GetMakeEnv()) unused.insert(variable->GetName());
  }
  static const TRegex word("\\w+"), item("(?<![\\w ])\\w+(?![\\w ])");  // a list of names has no blanks, a sentence has
  std::vector<TRegex::TSpan> match;
  const auto removeParts = [&](const std::string& part) {  // "HOST" + i
    std::erase_if(unused, [&](const std::string& name) { return Text::StartsWith(name, part) || Text::EndsWith(name, part); });
  };
  ForEachText(project, [&](const TProjectText& text) {
    if (text.Kind == TProjectText::Fixed || (text.Of && text.Of->IsLiteral) || unused.empty()) return;
    const std::string& value = text.Value;
    const bool isScript = text.Kind == TProjectText::Script;
    for (const auto& [start, end] : NamesInExpressions(text.Level, value)) unused.erase(value.substr(start, end - start));
    for (size_t from = 0; (isScript ? word : item).Search(value, match, from); from = match[0].End) {
      const auto [start, end] = match[0];
      const std::string name = value.substr(start, end - start);
      const auto isQuote = [&](size_t at) { return at < value.size() && (value[at] == '"' || value[at] == '\''); };
      unused.erase(name);
      if (isScript && isQuote(start - 1) && isQuote(end)) removeParts(name);
    }
  });
  return unused;
}

}  // namespace Brantex
