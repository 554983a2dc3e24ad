#include "Core/Variables/OriginWithin.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace Brantex {
namespace {

struct TPieces {
  TOrigin Origin = TOrigin::Text;
  std::vector<TValueWithin> Values;
};

struct TKnown {
  std::mutex Lock;
  std::unordered_map<size_t, TPieces> Expressions;  // by the hash of the text: a loop may make very many
  std::atomic<bool> HasAny = false;                 // few runs need more than this
};

TKnown& Known() {
  static auto* known = new TKnown;  // threads may outlive the program's end
  return *known;
}

TPieces PiecesOf(std::string_view expression) {
  TKnown& known = Known();
  if (!known.HasAny) return {};
  const size_t hash = std::hash<std::string_view>()(expression);
  std::lock_guard lock(known.Lock);
  const auto found = known.Expressions.find(hash);
  return found == known.Expressions.end() ? TPieces() : found->second;
}

}  // namespace

void KeepOriginWithin(std::string_view expression, TOrigin origin, std::vector<TValueWithin> values) {
  if (origin < TOrigin::Outside) return;
  TKnown& known = Known();
  std::lock_guard lock(known.Lock);
  const auto [kept, isNew] = known.Expressions.try_emplace(std::hash<std::string_view>()(expression));
  TPieces& pieces = kept->second;
  pieces.Origin = std::max(pieces.Origin, origin);
  if (isNew) pieces.Values = std::move(values);
  else if (!values.empty() && pieces.Values != values) pieces.Values.clear();  // then all of it counts as what came from outside
  known.HasAny = true;
}

TOrigin OriginWithin(std::string_view expression) { return PiecesOf(expression).Origin; }

std::vector<TValueWithin> ValuesWithin(std::string_view expression) { return PiecesOf(expression).Values; }

}  // namespace Brantex
