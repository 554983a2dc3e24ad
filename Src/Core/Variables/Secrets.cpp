#include "Core/Variables/Secrets.h"

#include <algorithm>

#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr size_t kShortest = 3;      // what is shorter is found in any text
constexpr size_t kShortestLine = 4;  // of a secret with several lines: "{" or "end" tells nothing

using TRange = std::pair<size_t, size_t>;

bool IsWordPart(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || static_cast<unsigned char>(c) >= 0x80; }

bool StandsAlone(const std::string& text, size_t begin, size_t end) {
  return (begin == 0 || !IsWordPart(text[begin - 1])) && (end == text.size() || !IsWordPart(text[end]));
}

void Find(const std::string& text, std::string_view secret, std::vector<TRange>& found) {
  if (secret.find_first_not_of('*') == secret.npos) return;  // nothing, or what a masked text shows anyway
  for (size_t at = text.find(secret); at != text.npos;) {
    const size_t end = at + secret.size();
    const bool counts = secret.size() >= kShortest || StandsAlone(text, at, end);
    if (counts) found.emplace_back(at, end);
    at = text.find(secret, counts ? end : at + 1);
  }
}

}  // namespace

std::string MaskSecrets(std::string text, const std::vector<std::string>& secrets) {
  std::vector<TRange> found;
  for (const std::string& each : secrets) {
    const std::string_view secret = Text::Trim(each);  // one that was read from a file often ends with a line break
    Find(text, secret, found);
    if (secret.find('\n') == secret.npos) continue;
    for (const std::string& line : Text::SplitLines(secret)) {
      if (Text::Trim(line).size() >= kShortestLine) Find(text, Text::Trim(line), found);
    }
  }
  if (found.empty()) return text;

  std::ranges::sort(found);
  std::string masked;
  size_t done = 0;
  for (const auto& [begin, end] : found) {
    if (begin >= done) masked.append(text, done, begin - done).append("****");  // else it overlaps the one before
    done = std::max(done, end);
  }
  return masked.append(text, done);
}

}  // namespace Brantex
