#include "Core/Variables/OriginWithin.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace Brantex {
namespace {

struct TKnown {
  std::mutex Lock;
  std::unordered_map<size_t, TOrigin> Origins;  // by the hash of the text: a loop may make very many
  std::atomic<bool> HasAny = false;             // few runs need more than this
};

TKnown& Known() {
  static auto* known = new TKnown;  // threads may outlive the program's end
  return *known;
}

struct TJoined {
  using TPieces = std::vector<TExpandedText::TPiece>;
  static constexpr size_t kMany = 100'000, kLongest = 32 << 10;
  std::mutex Lock;
  std::unordered_map<size_t, TPieces> Latest, Older;  // by the hash of the text
  std::atomic<bool> HasAny = false;

  void Keep(size_t hash, TPieces pieces) {
    if (Latest.size() >= kMany) Older = std::exchange(Latest, {});
    Latest.insert_or_assign(hash, std::move(pieces));
  }
};

TJoined& Joined() {
  static auto* joined = new TJoined;
  return *joined;
}

}  // namespace

void KeepPieces(const TExpandedText& text) {
  if (text.Pieces.size() < 2 || text.Text.size() > TJoined::kLongest || text.Text.find('\n') != text.Text.npos) return;
  TJoined::TPieces pieces;
  bool hasOwn = false, hasForeign = false;
  for (TExpandedText::TPiece piece : text.Pieces) {
    if (piece.Start == piece.End) continue;
    piece.Origin = std::max(piece.Origin, TOrigin::Text);
    (piece.Origin == TOrigin::Text ? hasOwn : hasForeign) = true;
    pieces.push_back(piece);
  }
  if (!hasOwn || !hasForeign) return;
  TJoined& joined = Joined();
  std::lock_guard lock(joined.Lock);
  joined.Keep(std::hash<std::string>()(text.Text), std::move(pieces));
  joined.HasAny = true;
}

void GivePieces(TExpandedText& text) {
  TJoined& joined = Joined();
  if (!joined.HasAny || text.Text.size() > TJoined::kLongest) return;
  const size_t hash = std::hash<std::string>()(text.Text);
  std::lock_guard lock(joined.Lock);
  auto found = joined.Latest.find(hash);
  if (found == joined.Latest.end()) {
    const auto older = joined.Older.find(hash);
    if (older == joined.Older.end()) return;
    joined.Keep(hash, TJoined::TPieces(older->second));  // who reads it needs it
    found = joined.Latest.find(hash);
  }
  if (found->second.back().End == text.Text.size()) text.Pieces = found->second;
}

void KeepOriginWithin(std::string_view expression, TOrigin origin) {
  if (origin < TOrigin::Outside) return;
  TKnown& known = Known();
  std::lock_guard lock(known.Lock);
  TOrigin& kept = known.Origins.try_emplace(std::hash<std::string_view>()(expression), origin).first->second;
  kept = std::max(kept, origin);
  known.HasAny = true;
}

TOrigin OriginWithin(std::string_view expression) {
  TKnown& known = Known();
  if (!known.HasAny) return TOrigin::Text;
  const size_t hash = std::hash<std::string_view>()(expression);
  std::lock_guard lock(known.Lock);
  const auto found = known.Origins.find(hash);
  return found == known.Origins.end() ? TOrigin::Text : found->second;
}

}  // namespace Brantex
