#include "Core/Variables/ExpandedText.h"

#include <algorithm>

#include "Core/VariableSense/References.h"
#include "Core/Variables/OriginWithin.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

bool HasSign(std::string_view text) { return text.find('%') != text.npos || text.find('$') != text.npos; }

// The next "%" or "$", or the end of the text. Two plain searches are many times faster than one for either sign; the second finds each piece in the
// processor's cache.
size_t NextSign(std::string_view text, size_t from) {
  constexpr size_t kPiece = 8192;
  for (; from < text.size(); from += kPiece) {
    const std::string_view piece = text.substr(from, kPiece), before = piece.substr(0, piece.find('%'));
    const size_t sign = std::min(before.size(), before.find('$'));
    if (sign < piece.size()) return from + sign;
  }
  return text.size();
}

// Such a value may be part of a name that the project puts together: %%%KIND%_PATH%%.
bool IsWord(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return std::isalnum(uint8_t(c)) || c == '_' || c == '-' || uint8_t(c) >= 0x80; });
}

// Two texts must not become "$(" where they meet.
void KeepApart(const std::string& text, std::string& next) {
  if (text.ends_with('$') && next.starts_with('(')) next.insert(0, 1, '$');
}

void AddText(std::string& out, std::string_view text) {
  std::string literal = WithoutExpressions(text);
  KeepApart(out, literal);
  out += literal;
}

// What a piece of an expression makes of the whole. A word means the same everywhere.
TOrigin OriginOfPart(std::string_view text, TOrigin origin) {
  return origin == TOrigin::Expression ? OriginWithin(text) : IsWord(text) ? TOrigin::Text : origin;
}

// What the project writes around a file's name makes a command or a sentence of it, which is no name any more.
bool IsProse(std::string_view text) { return text.find_first_of(" \t\r\n\"'*?") != text.npos; }

using TCounts = std::function<bool(std::string_view)>;

// Doubles the signs that belong to no reference, so that none begins one with what will stand behind it. Whether there is a reference.
bool AddReferences(std::string& out, std::string_view text, const TCounts& counts = {}) {
  bool hasAny = false;
  std::string added;
  for (size_t at = 0; at < text.size();) {
    const size_t sign = NextSign(text, at);
    added += text.substr(at, sign - at);
    at = sign;
    if (at == text.size()) break;
    const size_t end = EndOfReference(text, at);
    if (end > at && (!counts || counts(text.substr(at, end - at)))) {
      hasAny = true;
      added += text.substr(at, end - at);
      at = end;
    } else {
      added += text[at] == '%' ? "%%" : text.substr(at, 2) == "$(" ? "$$" : "$";
      ++at;
    }
  }
  KeepApart(out, added);
  out += added;
  return hasAny;
}

}  // namespace

bool HasReference(std::string_view text) {
  for (size_t at = NextSign(text, 0); at < text.size(); at = NextSign(text, at + 1)) {
    if (EndOfReference(text, at) > at) return true;
  }
  return false;
}

std::string WithoutExpressions(std::string_view text) { return Text::Replace(Text::Replace(std::string(text), "%", "%%"), "$(", "$$("); }

bool KeepReferences(std::string& text, const std::function<bool(std::string_view reference)>& counts) {
  if (!HasSign(text)) return false;
  std::string kept;
  const bool hasAny = AddReferences(kept, text, counts);
  if (hasAny) text = std::move(kept);
  return hasAny;
}

TOrigin OriginOfBoth(std::string_view text, TOrigin origin, std::string_view more, TOrigin originOfMore) {
  constexpr size_t kPath = 4096;  // a loop may append to a long text very often
  const TOrigin both = std::max(origin, originOfMore);
  const auto isProse = [](std::string_view part, TOrigin its) {
    return its != TOrigin::FileName && (part.size() > kPath || IsProse(part));
  };
  return both == TOrigin::FileName && (isProse(text, origin) || isProse(more, originOfMore)) ? TOrigin::Outside : both;
}

void JoinTexts(std::string& text, TOrigin& origin, std::string_view more, TOrigin originOfMore) {
  using enum TOrigin;
  if (origin == Expression && !HasReference(text)) origin = Text;
  if (originOfMore == Expression && !HasReference(more)) originOfMore = Text;
  if (origin != Expression && originOfMore != Expression) {
    origin = OriginOfBoth(text, origin, more, originOfMore);
    text += more;
    return;
  }
  const TOrigin within = std::max(OriginOfPart(text, origin), OriginOfPart(more, originOfMore));
  if (origin == originOfMore) {
    text += more;
  } else {
    std::string joined;
    const auto add = [&](std::string_view part, TOrigin its) {
      its == Expression ? void(AddReferences(joined, part)) : AddText(joined, part);
    };
    add(text, origin);
    add(more, originOfMore);
    text = std::move(joined);
    origin = Expression;
  }
  KeepOriginWithin(text, within);
}

// ---- TExpandedText ---------------------------------------------------------------------------------------------------------------------

TOrigin TExpandedText::GetOrigin() const {
  TOrigin origin = TOrigin::Text;
  for (const TPiece& piece : Pieces) {
    if (piece.End > piece.Start) origin = std::max(origin, piece.Origin);
  }
  const auto isProse = [this](const TPiece& piece) { return !piece.IsValue && IsProse(TextOf(piece)); };
  return origin == TOrigin::FileName && std::ranges::any_of(Pieces, isProse) ? TOrigin::Outside : origin;
}

TOrigin TExpandedText::Settle() {
  const auto isOpen = [this](const TPiece& piece) { return piece.Origin == TOrigin::Expression && HasSign(TextOf(piece)); };
  if (std::ranges::none_of(Pieces, isOpen)) return GetOrigin();
  TOrigin within = TOrigin::Text;
  for (const TPiece& piece : Pieces) within = std::max(within, OriginOfPart(TextOf(piece), piece.Origin));
  const bool isName = GetOrigin() == TOrigin::FileName && Text.find('\\') == Text.npos;  // which may stand between folders
  if (!isName) within = std::min(within, TOrigin::Outside);
  if (std::ranges::all_of(Pieces, [](const TPiece& piece) { return piece.Origin == TOrigin::Expression; })) {
    if (!HasReference(Text)) return TOrigin::Text;
    KeepOriginWithin(Text, within);
    return TOrigin::Expression;
  }
  std::string settled, open;
  std::vector<TValueWithin> values;
  bool hasAny = false;
  for (const TPiece& piece : Pieces) {
    const std::string_view text = TextOf(piece);
    if (piece.Origin == TOrigin::Expression || IsWord(text)) {
      open += text;
      continue;
    }
    hasAny |= AddReferences(settled, open);
    open.clear();
    const size_t start = settled.size();
    AddText(settled, text);
    values.push_back({start, settled.size(), piece.Origin});
  }
  hasAny |= AddReferences(settled, open);
  if (!hasAny) return GetOrigin();
  // A "$" may belong to the "(" behind it.
  const auto isOpenAt = [&](size_t place) { return place > 0 && settled[place - 1] == '$'; };
  if (std::ranges::any_of(values, [&](const TValueWithin& value) { return isOpenAt(value.Start) || isOpenAt(value.End); })) values.clear();
  *this = Own(std::move(settled));
  KeepOriginWithin(Text, within, std::move(values));
  return TOrigin::Expression;
}

void TExpandedText::AddOwn(std::string_view text) {
  if (text.empty()) return;
  Date.reset();
  const size_t start = Text.size();
  Text += text;
  const bool goesOn = !Pieces.empty() && !Pieces.back().IsValue && Pieces.back().Origin == TOrigin::Expression;
  if (goesOn) Pieces.back().End = Text.size();
  else Pieces.push_back({start, Text.size(), TOrigin::Expression, false});
}

void TExpandedText::AddValue(TExpandedText&& value) {
  const size_t start = Text.size();
  if (start == 0) {
    Text = std::move(value.Text);
    Date = value.Date;
  } else if (!value.Text.empty()) {
    constexpr size_t kRoom = 100;  // for what may stand behind a long one
    Text.reserve(start + value.Text.size() + kRoom);
    Text += value.Text;
    Date.reset();
  }
  for (const TPiece& piece : value.Pieces) Pieces.push_back({start + piece.Start, start + piece.End, piece.Origin, piece.IsValue});
}

void TExpandedText::CutTo(size_t length) {
  Text.resize(length);
  while (!Pieces.empty() && Pieces.back().Start >= length) Pieces.pop_back();
  if (!Pieces.empty()) Pieces.back().End = std::min(Pieces.back().End, length);
}

// Neighbours of one kind become one piece, and so does a value of very many: variables may refer to each other again and again. Beside pieces from outside,
// and in a path with "\", the project's own signs stay its own.
void TExpandedText::BecomeValue() {
  constexpr size_t kMany = 10'000;
  const TOrigin least = Pieces.size() > kMany ? GetOrigin() : TOrigin::Text;
  const bool isPlain = least == TOrigin::Text && Text.find('\\') == Text.npos &&
                       std::ranges::all_of(Pieces, [](const TPiece& piece) { return piece.Origin <= TOrigin::Text; });
  std::vector<TPiece> pieces;
  for (const TPiece& piece : Pieces) {
    const TOrigin origin = std::max(piece.Origin, least);
    if (piece.Start == piece.End) continue;
    const bool isValue = isPlain || piece.IsValue || origin != TOrigin::Text;
    const bool goesOn = !pieces.empty() && pieces.back().Origin == origin && pieces.back().IsValue == isValue &&
                        (origin == TOrigin::Text || Text[piece.Start - 1] != '\n');
    if (goesOn) pieces.back().End = piece.End;
    else pieces.push_back({piece.Start, piece.End, origin, isValue});
  }
  // Line breaks that end a value are no part of a name or a command, whoever wrote them.
  const size_t end = Text.find_last_not_of("\r\n") + 1;
  if (!pieces.empty() && !pieces.back().IsValue && end < Text.size()) {
    const size_t start = std::max(end, pieces.back().Start);
    pieces.back().End = start;
    if (pieces.back().Start == start) pieces.pop_back();
    pieces.push_back({start, Text.size(), TOrigin::Text, true});
  }
  if (pieces.empty()) pieces.push_back({0, 0, least, true});
  Pieces = std::move(pieces);
}

}  // namespace Brantex
