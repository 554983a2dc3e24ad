#include "Core/Completion/Names.h"

#include "Core/Completion/Offers.h"
#include "Core/Options/General.h"
#include "Core/ProjectObjects/FileSets/Objects.h"
#include "Core/ProjectObjects/PropertySet.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Variables/Secrets.h"

namespace Brantex {
namespace {

using enum TMwVariableSenseListType;

bool IsWanted(TMwVariableSenseListType type) {
  const auto options = VariableOptions();
  return (options ? options->VariableSenseListTypes : TMwVariableOptions().VariableSenseListTypes).Has(type);
}

std::optional<TNameKind> KindOf(TVariableScope scope) {
  const auto ifWanted = [](TMwVariableSenseListType type, TNameKind kind) { return IsWanted(type) ? std::optional(kind) : std::nullopt; };
  switch (scope) {
    case TVariableScope::vtLocal: return ifWanted(vsLocal, TNameKind::GroupVariable);
    case TVariableScope::vtParameters: return ifWanted(vsActionListParameters, TNameKind::Parameter);
    case TVariableScope::vtProject: return ifWanted(vsProject, TNameKind::ProjectVariable);
    case TVariableScope::vtSystem: return ifWanted(vsSystem, TNameKind::SystemVariable);
    case TVariableScope::vtEnvironment: return ifWanted(vsEnvironment, TNameKind::EnvironmentVariable);
    case TVariableScope::vtInvalid: break;
  }
  return {};
}

// Of the project's own, what its author wrote.
std::string ValueToShow(IVariable& variable, TNameKind kind) {
  if (variable.GetIsPassword() || kind == TNameKind::EnvironmentVariable) return {};
  return kind == TNameKind::SystemVariable || variable.GetIsPersistent() ? variable.GetWritten() : variable.GetDefaultValue();
}

// One line, no longer than somebody reads beside a name.
std::string InShort(std::string_view text) {
  constexpr int kLongest = 100;
  const std::string_view line = Text::Trim(text.substr(0, text.find_first_of("\r\n")));
  if (line.size() <= kLongest && line.size() == text.size()) return std::string(line);
  return Text::SubString(line, 1, kLongest) + "...";
}

std::string PatternsOf(const IMwFileSet& files) {
  std::string patterns = files.GetBaseDirectory();
  const auto* set = dynamic_cast<const TMwFileSetObject*>(&files);
  for (const auto& pattern : set ? set->GetPatternList()->Items() : std::vector<std::shared_ptr<TMwFileSetPattern>>())
    patterns += " " + pattern->Item;
  return patterns;
}

void AddSets(const TNameQuestion& question, TNameList& names, const TInsert& insert) {
  if (!question.Project) return;
  const auto add = [&](TNameKind kind, const IProjectObject& set, const std::string& detail) {
    if (names.Fits(set.GetName())) names.Add({kind, set.GetName(), detail, {}, insert(kind, set.GetName())});
  };
  if (IsWanted(vsFileSet)) {
    for (const auto& set : question.Project->GetFileSetService()->GetFileSets()) add(TNameKind::FileSet, *set, PatternsOf(*set));
  }
  if (IsWanted(vsPropertySet)) {
    for (const auto& set : question.Project->GetPropertySetService()->GetPropertySets()) add(TNameKind::PropertySet, *set, set->TypeName());
  }
}

}  // namespace

bool TNameList::Fits(std::string_view name, std::string_view sentence) const {
  const size_t place = PlaceIn(name);
  if (place == 0) return true;
  if (!IsWord() && !FBegin.empty()) return false;
  return place != name.npos || (IsWord() && PlaceIn(sentence) != sentence.npos);
}

void TNameList::Add(TOfferedName name) {
  const size_t place = PlaceIn(name.Name);
  (place == 0 ? FBegin : place != std::string::npos ? FHold : FTell).push_back(std::move(name));
}

std::vector<TOfferedName> TNameList::Take() {
  if (FBegin.empty()) return std::move(FHold.empty() ? FTell : FHold);
  if (IsWord()) std::ranges::move(FHold, std::back_inserter(FBegin));
  return std::move(FBegin);
}

PVariableNameSpace VariablesOf(const TNameQuestion& question) {
  if (question.Action) return question.Action->GetVariableNameSpace();
  return question.Project ? question.Project->GetVariables() : nullptr;
}

void AddVariables(const PVariableNameSpace& level, TNameList& names, const TInsert& insert, const std::vector<PVariableNameSpace>& nearer) {
  const std::optional<TNameKind> kind = KindOf(level->GetNameSpaceScope());
  if (!kind) return;
  const std::shared_ptr<TSecrets> secrets = level->GetSecrets();
  names.Expect(level->GetCount());
  for (const PVariable& variable : level->Variables()) {
    const std::string name = variable->GetName();
    const auto hides = [&](const PVariableNameSpace& other) { return other->ContainsVariable(name); };
    if (!names.Fits(name) || std::ranges::any_of(nearer, hides)) continue;
    std::string inserted = insert(*kind, name);
    if (inserted.empty()) continue;
    const std::string comment = variable->GetComment(), value = InShort(secrets->Mask(ValueToShow(*variable, *kind)));
    names.Add({*kind, name, value.empty() ? InShort(comment) : value, comment, std::move(inserted)});
  }
}

void AddNamed(const TNameQuestion& question, TNameList& names, const TInsert& insert, const std::function<void()>& addOther) {
  std::vector<PVariableNameSpace> nearer;
  bool isOwn = true;  // of the project
  const auto endOwn = [&] {
    if (!std::exchange(isOwn, false)) return;
    AddSets(question, names, insert);
    if (addOther) addOther();
  };
  for (PVariableNameSpace level = VariablesOf(question); level; level = level->GetParentNamespace()) {
    if (HoldsFacts(level->GetNameSpaceScope())) endOwn();
    AddVariables(level, names, insert, nearer);
    if (level->GetCount() > 0) nearer.push_back(level);
  }
  endOwn();
}

TOfferedNames OfferNames(const TNameQuestion& question) {
  const size_t cursor = Text::SubString(question.Text, 1, int64_t(question.Cursor)).size();
  TOfferedNames offered = question.Language.empty() ? OfferForExpressions(question, cursor) : OfferForScripts(question, cursor);
  for (size_t* position : {&offered.From, &offered.To}) *position = Text::Length(std::string_view(question.Text).substr(0, *position));
  return offered;
}

}  // namespace Brantex
