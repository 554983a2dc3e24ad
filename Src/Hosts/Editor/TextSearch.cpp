#include "Hosts/Editor/TextSearch.h"

#include <algorithm>
#include <set>

#include "Core/Completion/ScriptText.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Variables/References.h"
#include "Hosts/Editor/ProjectTexts.h"

namespace Brantex {
namespace {

using TSpans = std::vector<std::pair<size_t, size_t>>;  // of bytes, to the one behind

// A word in a comment or a text is no name, unless it is the whole text, as in Variables("HOST"), or a template evaluates it: `${HOST}`.
TSpans NamesInScript(const std::string& script, const std::string& language, TVariableNamespace& level) {
  static const TRegex word("\\b[A-Za-z_]\\w*"), evaluated("\\{[^{}]*\\}");
  TSpans names;
  const auto add = [&](size_t start, size_t end) {
    const PVariable variable = level.ResolveVariable(script.substr(start, end - start));
    if (variable && variable->GetVariableScope() <= TVariableScope::vtProject) names.emplace_back(start, end);
  };
  std::vector<TRegex::TSpan> match, inner;
  const TScriptText read(script, TScriptLanguage(std::max(0, EnumInfoOf<TScriptLanguage>().Find(language))));
  for (const auto& [kind, start, end] : read.Tokens()) {
    if (kind == TScriptToken::Name) add(start, end);
    if (kind != TScriptToken::Text) continue;
    if (end > start + 2) add(start + 1, end - 1);
    const bool isTemplate = script[start] == '`' || (start > 0 && (script[start - 1] == 'f' || script[start - 1] == 'F'));
    for (size_t from = start; isTemplate && evaluated.Search(script, match, from) && match[0].End <= end; from = match[0].End) {
      for (size_t at = match[0].Start; word.Search(script, inner, at) && inner[0].End < match[0].End; at = inner[0].End)
        add(inner[0].Start, inner[0].End);
    }
  }
  return names;
}

// Of which a piece lies in the place: whoever replaces a whole reference, or more of a script than a name, means what stands there. Null: none.
const TSpans::value_type* FindName(const TProjectText& text, const TSpans& names, size_t start, size_t end) {
  const auto isOverlapped = [&](const auto& name) { return start < name.second && name.first < end; };
  const auto isWhole = [&](const auto& name) {
    if (text.Kind == TProjectText::Script) return start <= name.first && name.second <= end && end - start > name.second - name.first;
    size_t sign = 0, next = 0;
    for (size_t at = 0; at < name.first; at = next) {  // the last reference that begins before it
      next = std::max(at + 1, EndOfReference(text.Value, at));
      sign = at;
    }
    return start <= sign && next <= end;
  };
  const auto found = std::ranges::find_if(names, [&](const auto& name) { return isOverlapped(name) && !isWhole(name); });
  return found == names.end() ? nullptr : &*found;
}

struct TPlace {
  TFoundText Found;
  size_t Text;  // of TSearch::Texts
};

struct TSearch {
  TSearch(const PProject& project, const TWantedText& wanted) {
    const std::string pattern = RegEx::Escape(wanted.Text, false);
    const TRegex search(wanted.IsWholeWord ? "(?<!\\w)" + pattern + "(?!\\w)" : pattern, wanted.MatchesCase ? 0u : TRegex::IgnoreCase);
    std::vector<TRegex::TSpan> match;
    ForEachText(project, [&](const TProjectText& text) {
      const bool isKnown = !Places.empty() && !text.ActionID.empty() && Places.back().Found.ActionID == text.ActionID;
      if (text.Property.empty() && isKnown) return;  // the tree only says it again
      if (!search.Search(text.Value, match, 0, TRegex::NotEmpty)) return;
      const TSpans names = text.Kind == TProjectText::Expression ? NamesInExpressions(text.Level, text.Value)
                           : text.Kind == TProjectText::Script   ? NamesInScript(text.Value, text.Language, *text.Level)
                                                                 : TSpans();
      do {
        const auto [start, end] = match[0];
        const auto* part = FindName(text, names, start, end);
        const std::string name = part                                  ? text.Value.substr(part->first, part->second - part->first)
                                 : text.Kind == TProjectText::Variable ? text.Value
                                                                       : std::string();
        const bool stays = text.Kind == TProjectText::Fixed || !name.empty();
        const bool isNext =
            !Places.empty() && Places.back().Found.ActionID == text.ActionID && Places.back().Found.Property == text.Property;
        const int number = isNext ? Places.back().Found.Number + 1 : 0;
        const std::string language = text.Kind == TProjectText::Script ? text.Language : std::string();
        Places.push_back({{text.ActionID, text.Property, number, stays, text.Value, start, end, language, name}, Texts.size()});
      } while (!text.Property.empty() && search.Search(text.Value, match, match[0].End, TRegex::NotEmpty));
      Texts.push_back(text);
    });
    std::ranges::stable_partition(Places, [](const TPlace& place) { return !place.Found.ActionID.empty(); });
  }
  std::vector<TPlace> Places;
  std::vector<TProjectText> Texts;  // those with a place
};

}  // namespace

std::vector<TFoundText> FindText(const PProject& project, const TWantedText& wanted) {
  std::vector<TFoundText> found;
  for (TPlace& place : TSearch(project, wanted).Places) found.push_back(std::move(place.Found));
  return found;
}

int ReplaceText(const PProject& project, const TWantedText& wanted, const std::string& with, std::optional<size_t> at) {
  TSearch search(project, wanted);
  std::vector<TPlace> places;
  for (size_t i = 0; i < search.Places.size(); ++i) {
    if (!search.Places[i].Found.Stays && i == at.value_or(i)) places.push_back(search.Places[i]);
  }
  std::ranges::sort(places, std::greater(),
                    [](const TPlace& place) { return std::pair(place.Text, place.Found.Start); });  // the last one first
  std::set<size_t> changed;
  for (const TPlace& place : places) {
    search.Texts[place.Text].Value.replace(place.Found.Start, place.Found.End - place.Found.Start, with);
    changed.insert(place.Text);
  }
  for (size_t text : changed) search.Texts[text].Set(search.Texts[text].Value);
  return int(places.size());
}

}  // namespace Brantex
