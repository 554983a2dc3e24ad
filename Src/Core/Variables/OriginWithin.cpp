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

}  // namespace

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
