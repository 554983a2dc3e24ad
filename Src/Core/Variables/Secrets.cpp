#include "Core/Variables/Secrets.h"

#include "Core/Utils/Base64.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr size_t kShortest = 3;          // what is shorter is found in any text
constexpr size_t kShortestLine = 4;      // of a secret with several lines: "{" or "end" tells nothing
constexpr size_t kShortestDerived = 6;   // characters; else the password "test" would hide every "Test"
constexpr size_t kMostDerived = 10'000;  // secrets; a loop may set a password again and again

bool IsWordPart(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || static_cast<unsigned char>(c) >= 0x80; }

bool StandsAlone(std::string_view text, size_t begin, size_t end) {
  return (begin == 0 || !IsWordPart(text[begin - 1])) && (end == text.size() || !IsWordPart(text[end]));
}

uint32_t BeginningOf(const char* text) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(text);
  return uint32_t(bytes[0]) | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16;
}

uint32_t BitOf(uint32_t beginning) { return beginning * 2654435761u >> 16; }

std::string Hex(unsigned value, int digits, bool isUpper) {
  const std::string_view signs = isUpper ? "0123456789ABCDEF" : "0123456789abcdef";
  std::string text;
  for (int i = digits - 1; i >= 0; --i) text += signs[value >> (4 * i) & 15];
  return text;
}

// `plain`: the signs besides letters and digits that stay as they are; libraries differ in them.
std::string ForUrl(std::string_view text, std::string_view plain, bool plusForBlank, bool isUpper) {
  std::string out;
  for (char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80 && (std::isalnum(byte) || plain.find(c) != plain.npos)) out += c;
    else if (c == ' ' && plusForBlank) out += '+';
    else out.append("%").append(Hex(byte, 2, isUpper));
  }
  return out;
}

// `asNumbers`: the signs that are written as \u0026 besides control characters.
std::string ForJson(std::string_view text, bool asciiOnly, std::string_view asNumbers, bool isUpper, bool escapesSlash) {
  static constexpr std::string_view kNamed = "\"\\\n\r\t\b\f", kNames = "\"\\nrtbf";
  std::u16string out;
  auto add = [&](std::string_view ascii) { out.append(ascii.begin(), ascii.end()); };
  for (char16_t unit : Text::ToUtf16(text)) {
    const char c = unit < 0x80 ? char(unit) : '\x7F';
    const size_t named = kNamed.find(c);
    if ((unit >= 0x80 && asciiOnly) || asNumbers.find(c) != asNumbers.npos) add("\\u" + Hex(unit, 4, isUpper));
    else if (named != kNamed.npos) add(std::string{'\\', kNames[named]});
    else if (unit < 0x20) add("\\u" + Hex(unit, 4, isUpper));
    else if (unit == '/' && escapesSlash) add("\\/");
    else out += unit;
  }
  return Text::FromUtf16(out);
}

// With other signs for some of its own: as pages, shells and the source code of programs quote a text.
using TQuoting = std::vector<std::pair<char, std::string_view>>;
std::string Quoted(std::string_view text, const TQuoting& quoting) {
  std::string out;
  for (char c : text) {
    const auto sign = std::ranges::find(quoting, c, &TQuoting::value_type::first);
    if (sign == quoting.end()) out += c;
    else out += sign->second;
  }
  return out;
}

const std::vector<TQuoting>& Quotings() {
  static const std::vector<TQuoting> all = {{{'\\', "\\\\"}, {'\'', "\\'"}},
                                            {{'\\', "/"}},  // as a path
                                            {{'\'', "'\\''"}},
                                            {{'\'', "'\"'\"'"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&apos;"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&#39;"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&#x27;"}},
                                            {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&#34;"}, {'\'', "&#39;"}}};
  return all;
}

// Many programs know no other letters than those of ASCII.
std::string InAsciiCase(std::string text, bool isUpper) {
  for (char& c : text) {
    if (static_cast<unsigned char>(c) < 0x80) c = char(isUpper ? std::toupper(c) : std::tolower(c));
  }
  return text;
}

// What a text that lies somewhere in others gives in Base64, whatever is around it. `before`: how many bytes of a group of three are not its own.
std::string InsideBase64(std::string_view text, size_t before) {
  const size_t first = (before * 8 + 5) / 6, end = (before + text.size()) * 8 / 6;
  return ToBase64(std::string(before, '\0').append(text)).substr(first, end - first);
}

}  // namespace

void TSecrets::Add(std::string_view given) {
  const std::string secret(Text::Trim(given));               // one that was read from a file often ends with a line break
  if (secret.find_first_not_of('*') == secret.npos) return;  // nothing, or what a masked text shows anyway
  {
    std::shared_lock lock(FLock);
    if (FSecrets.contains(secret)) return;
  }
  std::lock_guard lock(FLock);
  if (!FSecrets.insert(secret).second) return;
  const bool withDerived = FSecrets.size() <= kMostDerived;
  AddForms(secret, withDerived);
  if (secret.find_first_of("\r\n") != secret.npos) {
    for (const std::string& line : Text::SplitLines(secret)) {
      if (Text::Trim(line).size() >= kShortestLine) AddForms(Text::Trim(line), withDerived);
    }
  }
  FIsEmpty = false;
  FAreThereAny = true;
}

void TSecrets::AddAll(const TSecrets& others) {
  if (&others == this || others.FIsEmpty) return;
  std::vector<std::string> secrets;
  {
    std::shared_lock lock(others.FLock);
    secrets.assign(others.FSecrets.begin(), others.FSecrets.end());
  }
  for (const std::string& secret : secrets) Add(secret);
}

void TSecrets::AddForms(std::string_view secret, bool withDerived) {
  AddForm(std::string(secret));
  if (!withDerived || Text::Length(secret) < kShortestDerived) return;
  AddForm(Text::LowerAll(secret));
  AddForm(Text::UpperAll(secret));
  for (bool isUpper : {false, true}) AddForm(InAsciiCase(std::string(secret), isUpper));
  for (const TQuoting& quoting : Quotings()) AddForm(Quoted(secret, quoting));
  for (const char* plain : {"-._~", "-._", "-._~/", "-._~!'()*", "-._~!'()*;,/?:@&=+$#"}) {
    for (int kind = 0; kind < 4; ++kind) AddForm(ForUrl(secret, plain, kind & 1, kind & 2));
  }
  for (const char* asNumbers : {"", "<>&", "<>&'\"+`"}) {
    for (int kind = 0; kind < 8; ++kind) AddForm(ForJson(secret, kind & 1, asNumbers, kind & 2, kind & 4));
  }
  for (size_t before = 0; before < 3; ++before) {
    std::string encoded = InsideBase64(secret, before);
    std::string forUrls = encoded;
    std::ranges::replace(forUrls, '+', '-');
    std::ranges::replace(forUrls, '/', '_');
    AddForm(encoded);
    AddForm(forUrls);
  }
}

// The expressions of projects have a percent sign twice.
void TSecrets::AddForm(const std::string& form) {
  KeepForm(form);
  if (form.find('%') != form.npos) KeepForm(Quoted(form, {{'%', "%%"}}));
}

void TSecrets::KeepForm(std::string form) {
  if (form.empty()) return;
  if (form.size() < kShortest) {
    if (!std::ranges::count(FShort, form)) FShort.push_back(std::move(form));
    return;
  }
  const uint32_t beginning = BeginningOf(form.data()), bit = BitOf(beginning);
  std::vector<std::string>& forms = FForms[beginning];
  if (std::ranges::count(forms, form)) return;
  forms.push_back(std::move(form));
  FBeginnings.resize(1024);
  FBeginnings[bit / 64] |= uint64_t(1) << bit % 64;
}

size_t TSecrets::LongestAt(std::string_view text, size_t at) const {
  size_t end = at;
  const uint32_t beginning = BeginningOf(text.data() + at), bit = BitOf(beginning);
  if (!(FBeginnings[bit / 64] >> bit % 64 & 1)) return end;
  auto forms = FForms.find(beginning);
  if (forms == FForms.end()) return end;
  for (const std::string& form : forms->second) {
    if (text.substr(at).starts_with(form)) end = std::max(end, at + form.size());
  }
  return end;
}

TSecrets::TPlaces TSecrets::Locate(std::string_view text) const {
  if (FIsEmpty || text.empty()) return {};
  TPlaces found;
  {
    std::shared_lock lock(FLock);
    if (!FBeginnings.empty()) {
      for (size_t at = 0; at + kShortest <= text.size(); ++at) {
        const size_t end = LongestAt(text, at);
        if (end > at) found.emplace_back(at, end);
      }
    }
    for (const std::string& secret : FShort) {
      for (size_t at = text.find(secret); at != text.npos; at = text.find(secret, at + 1)) {
        if (StandsAlone(text, at, at + secret.size())) found.emplace_back(at, at + secret.size());
      }
    }
  }
  std::ranges::sort(found);
  TPlaces places;
  for (const auto& [begin, end] : found) {
    if (!places.empty() && begin < places.back().second) places.back().second = std::max(places.back().second, end);
    else places.emplace_back(begin, end);
  }
  return places;
}

std::string TSecrets::Mask(std::string text) const {
  const TPlaces places = Locate(text);
  if (places.empty()) return text;
  std::string masked;
  size_t done = 0;
  for (const auto& [begin, end] : places) {
    masked.append(text, done, begin - done).append("****");
    done = end;
  }
  return masked.append(text, done);
}

std::vector<std::string> TSecrets::FindIn(std::string_view text) const {
  std::vector<std::string> found;
  for (const auto& [begin, end] : Locate(text)) found.emplace_back(text.substr(begin, end - begin));
  return found;
}

}  // namespace Brantex
