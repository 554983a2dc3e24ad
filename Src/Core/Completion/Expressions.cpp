#include "Core/Completion/Offers.h"
#include "Core/Variables/Descriptor.h"
#include "Core/Variables/References.h"

namespace Brantex {
namespace {

bool IsOfName(char c) { return std::isalnum(uint8_t(c)) || c == '_' || uint8_t(c) >= 0x80; }

// An expression can't say it otherwise.
bool CanBeNamed(std::string_view name) { return name.find_first_of(" \t\r\n'\"%$[],\\") == name.npos && !name.starts_with('!'); }

// Signs that belong to no reference.
int LoneSigns(std::string_view line) {
  int count = 0;
  for (size_t at = line.find('%'); at != line.npos; at = line.find('%', at)) {
    const size_t end = EndOfReference(line, at);
    count += end == at;
    at = std::max(end, at + 1);
  }
  return count;
}

// How many "(" the text leaves open, or ")" that close none in it.
int OpenParentheses(std::string_view text) {
  int open = 0;
  for (char c : text) open = std::max(0, open + (c == '(') - (c == ')'));
  return open;
}
int UnopenedParentheses(std::string_view text) {
  int open = 0, unopened = 0;
  for (char c : text) {
    open += (c == '(') - (c == ')');
    if (open < 0) ++unopened, open = 0;
  }
  return unopened;
}

// The names for the place at which the cursor stands in a line: no reference goes further.
class TExpressionOffers {
 public:
  TExpressionOffers(const TNameQuestion& question, std::string_view line, size_t cursor)
      : FQuestion(question), FLine(line), FCursor(cursor), FOpen(FindOpenReference(line.substr(0, cursor))) {}

  TOfferedNames Offer() {
    if (!FOpen) return FQuestion.IsAskedFor ? OfferWhole() : Nothing();
    if (FOpen->Argument >= 0) return Nothing();
    const bool isBegun = !FOpen->Parts.empty() && FOpen->Parts.back().End == FCursor;
    if (isBegun && FOpen->Parts.back().IsCalled) return Nothing();
    if (isBegun) {
      FFrom = FOpen->Parts.back().Start;
      FOpen->Parts.pop_back();
    }
    FindEnd();
    return FOpen->Parts.empty() ? OfferNamed({}, FClosing) : OfferMembers();
  }

 private:
  TOfferedNames Nothing() const { return {FCursor, FCursor, {}, {}, {}, -1}; }

  // What stands behind the cursor and belongs to the reference: the rest of the name, and the closing sign.
  void FindEnd() {
    size_t end = FCursor;
    while (end < FLine.size() && IsOfName(FLine[end])) ++end;
    const char closing = FOpen->IsPercent ? '%' : ')';
    const size_t whole = EndOfReference(FLine, FOpen->Start);
    const bool isNext = end < FLine.size() && FLine[end] == closing;
    const size_t close = isNext ? end : whole > FCursor ? whole - 1 : FLine.npos;
    const bool isClosed =
        close != FLine.npos && (FOpen->IsPercent ? LoneSigns(FLine.substr(close + 1)) < LoneSigns(FLine.substr(close))
                                                 : UnopenedParentheses(FLine.substr(FCursor)) >= OpenParentheses(FLine.substr(0, FCursor)));
    FTo = !isClosed ? FCursor : isNext ? end + 1 : end;
    FClosing = !isClosed || isNext ? std::string(1, closing) : std::string();
  }

  // Where nothing is begun yet, a word before the cursor counts if it is the beginning of a name.
  TOfferedNames OfferWhole() {
    while (FFrom > 0 && IsOfName(FLine[FFrom - 1])) --FFrom;
    TOfferedNames offered = OfferNamed("%", "%");
    const std::string_view typed = FLine.substr(FFrom, FCursor - FFrom);
    if (typed.empty() || (!offered.Names.empty() && Text::LowerAll(offered.Names[0].Name).starts_with(Text::LowerAll(typed))))
      return offered;
    FFrom = FCursor;
    return OfferNamed("%", "%");
  }

  TOfferedNames OfferNamed(const std::string& opening, const std::string& closing) {
    TNameList names(std::string(FLine.substr(FFrom, FCursor - FFrom)));
    const auto addOther = [&] {
      for (const auto& [name, help] :
           {std::pair("CV", "The project, of which %CV.Name% is the name"),
            std::pair("MwTriggerFiles", "The files whose change has started the run, when a build server tells them")}) {
        if (names.Fits(name)) names.Add({TNameKind::Object, name, {}, help, opening + name + closing});
      }
    };
    const auto insert = [&](TNameKind, const std::string& name) { return CanBeNamed(name) ? opening + name + closing : std::string(); };
    AddNamed(FQuestion, names, insert, addOther);
    return {FFrom, FTo, names.Take(), {}, {}, -1};
  }

  TOfferedNames OfferMembers() {
    TNameList names(std::string(FLine.substr(FFrom, FCursor - FFrom)));
    size_t at = 1;
    const std::string& first = FOpen->Parts[0].Text;
    const PVariableNameSpace level = VariablesOf(FQuestion), within = level ? level->ResolveNamespace(first) : nullptr;
    const TVariant object = !within && FQuestion.Project ? FQuestion.Project->FindExpressionObject(first) : TVariant();
    if (within && FOpen->Parts.size() == 1) {
      AddVariables(within, names,
                   [this](TNameKind, const std::string& name) { return CanBeNamed(name) ? name + FClosing : std::string(); });
    } else if (!object.IsEmpty()) {
      AddMembers(object, at, false, names);
    } else if (const PVariable variable =
                   level ? (within ? within : level)->ResolveVariable(FOpen->Parts[within ? at++ : 0].Text) : nullptr) {
      AddMembers(SampleOf(*variable), at, true, names);
    }
    return {FFrom, FTo, names.Take(), {}, {}, -1};
  }

  static TVariant SampleOf(IVariable& variable) {
    switch (variable.GetVariableType()) {
      case TVariableType::btInteger:
      case TVariableType::btDouble: return 0.0;
      case TVariableType::btDateTime: return TDateTime();
      case TVariableType::btBoolean: return false;
      default: return "";
    }
  }

  void AddMembers(TVariant owner, size_t at, bool isVariable, TNameList& names) {
    bool isResult = false;
    for (; at <= FOpen->Parts.size(); ++at) {
      std::vector<TExpressionMemberInfo> members = ListExpressionMembers(owner, isResult);
      if (isVariable) std::erase_if(members, [](const auto& member) { return !member.Parameters; });
      if (at == FOpen->Parts.size()) {
        for (TExpressionMemberInfo& member : members) AddMember(member, names);
        return;
      }
      const auto next = std::ranges::find_if(members, [&](const auto& member) { return Text::Same(member.Name, FOpen->Parts[at].Text); });
      if (next == members.end()) return;
      owner = next->Sample;
      isResult = next->Parameters.has_value();
    }
  }

  void AddMember(TExpressionMemberInfo& member, TNameList& names) {
    if (!names.Fits(member.Name)) return;
    const bool isCall = member.Parameters.has_value(), hasArguments = isCall && !member.Parameters->empty();
    const std::string parentheses = isCall ? "()" : "";
    names.Add({isCall ? TNameKind::Method : TNameKind::Property, member.Name, isCall ? "(" + *member.Parameters + ")" : "", member.Help,
               member.Name + parentheses + FClosing, hasArguments ? 1 + FClosing.size() : 0});
  }

  const TNameQuestion& FQuestion;
  const std::string_view FLine;
  const size_t FCursor;
  std::optional<TOpenReference> FOpen;
  size_t FFrom = FCursor, FTo = FCursor;
  std::string FClosing;  // the sign that a taken name brings along
};

}  // namespace

TOfferedNames OfferForExpressions(const TNameQuestion& question, size_t cursor) {
  const std::string_view text = question.Text;
  const size_t start = cursor == 0 ? 0 : text.find_last_of("\r\n", cursor - 1) + 1,
               end = std::min(text.find_first_of("\r\n", cursor), text.size());
  TOfferedNames offered = TExpressionOffers(question, text.substr(start, end - start), cursor - start).Offer();
  offered.From += start;
  offered.To += start;
  return offered;
}

}  // namespace Brantex
