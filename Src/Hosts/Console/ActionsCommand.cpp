#include <cstdio>

#include "Core/Help/Help.h"
#include "Core/ReturnCodes.h"
#include "Hosts/Console/Commands.h"

namespace Brantex {
namespace {

void Print(const std::string& text, const char* indent = "") {
  for (const std::string& line : Text::SplitLines(text)) std::printf("%s%s\n", indent, line.c_str());
}

int Print(const THelp& help) {
  for (const THelpPart& part : help) {
    if (&part != &help.front()) std::printf("\n");
    if (part.Kind == THelpPart::Rows) {
      ShowColumns(part.Names);
    } else if (part.Kind == THelpPart::Object) {
      Print(part.Words);
      Print(part.About, "  ");
      ShowColumns(part.Names, 4);
    } else {
      Print(part.Words, part.Kind == THelpPart::Sample ? "  " : "");
    }
  }
  return rcOK;
}

// Each of the words stands somewhere in what people read of the type.
bool Matches(const TMwActionTypeData& type, const std::string& storedName, const std::vector<std::string>& words) {
  const std::string all = Text::Lower(type.Name + " " + type.Category + " " + type.Keywords + " " + storedName + " " + SummaryOf(type));
  return std::ranges::all_of(words, [&](const std::string& word) { return all.find(Text::Lower(word)) != all.npos; });
}

}  // namespace

int ShowActions(const TArguments& arguments) {
  const std::string wanted = Text::Join(arguments.Words, " ");
  const std::vector<std::string> topics = HelpTopics();
  if (std::ranges::any_of(topics, [&](const std::string& topic) { return Text::Same(wanted, topic); })) return Print(*HelpOnTopic(wanted));
  std::vector<std::string> names;
  std::vector<std::pair<std::string, THelpPart::TRows>> found;  // by category
  for (const auto& category : ActionService().GetCategories()) {
    THelpPart::TRows rows;
    for (const auto& type : category->Types) {
      const std::string storedName = StoredNameOf(*type), summary = SummaryOf(*type);
      if (storedName.empty()) continue;
      if (!wanted.empty() && (Text::Same(wanted, storedName) || Text::Same(wanted, type->Name))) return Print(HelpOnType(*type));
      names.insert(names.end(), {storedName, type->Name});
      if (Matches(*type, storedName, arguments.Words)) rows.emplace_back(storedName, type->Name + (summary.empty() ? "" : ": " + summary));
    }
    if (!rows.empty()) found.emplace_back(category->Name, std::move(rows));
  }
  if (found.empty()) {
    if (const std::optional<THelp> help = HelpOnTopic(wanted)) return Print(*help);
    throw EExit(rcInvalidArgs, "There is no action type" + QuotedWithGuess(wanted, names));
  }
  for (const auto& [category, rows] : found) {
    std::printf("%s\n", category.c_str());
    ShowColumns(rows);
    std::printf("\n");
  }
  std::printf("corvane actions <name> shows all about one of them; corvane actions %s or %s what else there is.\n",
              Text::Join({topics.begin(), topics.end() - 1}, ", ").c_str(), topics.back().c_str());
  return rcOK;
}

}  // namespace Brantex
