#include "Core/Libraries/YAML/Classes.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <optional>
#include <unordered_set>

#include "Core/Libraries/YAML/Path.h"
#include "Core/Libraries/YAML/ScalarTypes.h"
#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

using enum TYAMLValueType;

constexpr size_t kIndexedFrom = 16;  // keys; below, a search from the front is faster

// ".inf", ".nan" and decimal numbers.
std::optional<double> ToFloat(std::string_view text) {
  text = Text::Trim(text);
  if (Text::Same(text, ".nan")) return std::numeric_limits<double>::quiet_NaN();
  if (Text::Same(text, ".inf") || Text::Same(text, "+.inf")) return std::numeric_limits<double>::infinity();
  if (Text::Same(text, "-.inf")) return -std::numeric_limits<double>::infinity();
  return TryStrToFloat(text);
}

// 'x', 'o' or 'b' for "0x1F", "0o17" and "0b101", else 0.
char BaseMark(std::string_view text) {
  if (text.size() < 3 || text[0] != '0') return 0;
  char mark = char(text[1] | 0x20);
  return mark == 'x' || mark == 'o' || mark == 'b' ? mark : 0;
}

[[noreturn]] void NoInteger(std::string_view text) { throw EConvertError("'" + std::string(text) + "' is not a valid integer value"); }

int64_t HexToInteger(std::string_view text) {
  uint32_t value = 0;
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data() + 2, end, value, 16);
  if (error != std::errc() || stop != end) NoInteger(text);
  return int32_t(value);
}

int64_t DigitsToInteger(std::string_view text, std::string_view raw, int base, const char* kind) {
  uint64_t value = 0;
  for (char digit : text.substr(2)) {
    if (digit < '0' || digit >= '0' + base) {
      throw Exception(std::string("Invalid ") + kind + " digit \"" + digit + "\" in value \"" + std::string(raw) + "\"");
    }
    value = value * uint64_t(base) + uint64_t(digit - '0');
  }
  return int64_t(value);
}

}  // namespace

// ---- Scalars ---------------------------------------------------------------------------------------------------------------------------

TYAMLScalar::TYAMLScalar(double value) : ValueType(TYAMLValueType::Float) {
  Text = std::isnan(value) ? ".nan" : std::isinf(value) ? (value < 0 ? "-.inf" : ".inf") : FloatToStr(value);
}

TYAMLScalar TYAMLScalar::Currency(int64_t tenThousandths) {
  uint64_t amount = tenThousandths < 0 ? 0 - uint64_t(tenThousandths) : uint64_t(tenThousandths);
  std::string fraction = std::to_string(10000 + amount % 10000).substr(1);
  fraction.erase(fraction.find_last_not_of('0') + 1);
  TYAMLScalar scalar((tenThousandths < 0 ? "-" : "") + std::to_string(amount / 10000) + (fraction.empty() ? "" : "." + fraction));
  scalar.ValueType = TYAMLValueType::Float;
  return scalar;
}

TYAMLScalar TYAMLScalar::LocalDateTime(TDateTime value) {
  TYAMLScalar scalar(TYAMLDateUtils::LocalDateToISO8601Str(value));
  scalar.ValueType = TYAMLValueType::Timestamp;
  return scalar;
}

TYAMLScalar TYAMLScalar::UtcDateTime(TDateTime value) {
  TYAMLScalar scalar(TYAMLDateUtils::UTCDateToISO8601Str(value));
  scalar.ValueType = TYAMLValueType::Timestamp;
  return scalar;
}

TYAMLValue::TYAMLValue(TYAMLValueType type, std::string&& rawValue, const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent)
    : FValueType(type), FRawValue(std::move(rawValue)), FParent(std::move(parent)) {
  Assert(!IsCollection(), "A scalar node cannot be of a collection kind");
  if (IsNull()) FRawValue.clear();
  if (tag.IsEmpty()) return;
  SetTag(tag);
  ApplyTagConversion(tag);
}

TYAMLValue::TYAMLValue(TCollectionKind kind, const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent)
    : FValueType(kind.Type), FParent(std::move(parent)) {
  if (!tag.IsEmpty()) SetTag(tag);
}

void TYAMLValue::ApplyTagConversion(const TYAMLTagInfo& tag) {
  auto refuse = [&](const char* kind, const char* name) {
    throw Exception(std::string("Invalid ") + kind + " value \"" + FRawValue + "\" for " + name + " tag");
  };
  if (tag.IsTaggedAs("!!str")) {
    FValueType = String;
  } else if (tag.IsTaggedAs("!!int")) {
    FValueType = Integer;
    auto value = TryStrToInt(FRawValue);
    if (!value || *value != int32_t(*value)) refuse("integer", "!!int");
  } else if (tag.IsTaggedAs("!!float")) {
    FValueType = Float;
    if (!ToFloat(FRawValue)) refuse("float", "!!float");
  } else if (tag.IsTaggedAs("!!bool")) {
    FValueType = Boolean;
    bool known = false;
    for (const char* word : {"true", "false", "yes", "no", "on", "off"}) known = known || Text::Same(FRawValue, word);
    if (!known) refuse("boolean", "!!bool");
  } else if (tag.IsTaggedAs("!!timestamp")) {
    FValueType = Timestamp;
    try {
      TYAMLDateUtils::ISO8601StrToUTCDateTime(FRawValue);
    } catch (const Exception&) {
      refuse("timestamp", "!!timestamp");
    }
  } else if (tag.IsTaggedAs("!!null")) {
    FValueType = Null;
    FRawValue.clear();
  }
}

TYAMLValue::TNotes& TYAMLValue::Notes() {
  if (!FNotes) FNotes = std::make_unique<TNotes>();
  return *FNotes;
}

void TYAMLValue::SetComment(std::string_view comment) { Notes().Comment = comment; }
void TYAMLValue::SetTag(const TYAMLTagInfo& tag) { Notes().Tag = tag; }

TYAMLNode TYAMLValue::GetValue(std::string_view) { throw Exception("Cannot access Values on non-mapping type"); }

bool TYAMLValue::TryGetValue(std::string_view, TYAMLNode& value) {
  value.reset();
  throw Exception("Cannot access values on non-mapping type");
}

bool TYAMLValue::AsBoolean() const {
  if (!IsBoolean()) throw Exception("Value is not a boolean");
  return Text::Same(FRawValue, "true") || Text::Same(FRawValue, "yes") || Text::Same(FRawValue, "on");
}

int64_t TYAMLValue::AsInteger() const {
  if (!IsInteger()) throw Exception("Value is not an integer");
  std::string_view text = Text::Trim(FRawValue);
  if (text.empty()) return 0;
  switch (BaseMark(text)) {
    case 'x': return HexToInteger(text);
    case 'o': return DigitsToInteger(text, FRawValue, 8, "octal");
    case 'b': return DigitsToInteger(text, FRawValue, 2, "binary");
  }
  uint64_t large = 0;
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data(), end, large);
  if (error == std::errc() && stop == end) return int64_t(large);
  auto value = TryStrToInt(text);  // "$1F" too, which the tag "!!int" lets in
  if (!value) NoInteger(text);
  return *value;
}

double TYAMLValue::AsFloat() const {
  if (!IsFloat()) throw Exception("Value is not a float");
  auto value = ToFloat(FRawValue);
  if (!value) throw EConvertError("'" + FRawValue + "' is not a valid floating point value");
  return *value;
}

int64_t TYAMLValue::AsCurrency() const {
  double value = AsFloat();
  if (!std::isfinite(value)) return 0;
  double amount = std::nearbyint(value * 10000);
  if (std::fabs(amount) >= 9.2233720368547758e18) throw EConvertError("'" + FRawValue + "' is not a valid currency value");
  return int64_t(amount);
}

TDateTime TYAMLValue::AsLocalDateTime() const {
  if (!IsTimeStamp()) throw Exception("Value is not a timestamp");
  return TYAMLDateUtils::ISO8601StrToLocalDateTime(FRawValue);
}

TDateTime TYAMLValue::AsUTCDateTime() const {
  if (!IsTimeStamp()) throw Exception("Value is not a timestamp");
  return TYAMLDateUtils::ISO8601StrToUTCDateTime(FRawValue);
}

std::shared_ptr<TYAMLSequence> TYAMLValue::AsSequence() {
  if (!IsSequence()) throw Exception("Value is not a sequence");
  return std::static_pointer_cast<TYAMLSequence>(shared_from_this());
}

std::shared_ptr<TYAMLMapping> TYAMLValue::AsMapping() {
  if (!IsMapping()) throw Exception("Value is not a mapping : ");
  return std::static_pointer_cast<TYAMLMapping>(shared_from_this());
}

std::shared_ptr<TYAMLSet> TYAMLValue::AsSet() {
  if (!IsSet()) throw Exception("Value is not a set");
  return std::static_pointer_cast<TYAMLSet>(shared_from_this());
}

std::shared_ptr<TYAMLCollection> TYAMLValue::AsCollection() {
  if (!IsCollection()) throw Exception("Value is not a collection");
  return std::static_pointer_cast<TYAMLCollection>(shared_from_this());
}

std::string TYAMLValue::NumberText() const {
  std::string_view raw = Text::Trim(FRawValue);
  if (IsInteger()) {
    // Decimal digits stay as they are: they may be more than an integer holds, or lead with zeros that mean something.
    bool decimal = raw.find_first_not_of("0123456789", raw.find_first_of("+-") == 0) == raw.npos && !raw.empty();
    return decimal ? std::string(raw) : std::to_string(AsInteger());
  }
  auto value = ToFloat(raw);
  bool isFloat = false;
  if (!value && FastIsNumber(raw, isFloat)) return std::string(raw);  // too large for a double
  if (!std::isfinite(AsFloat())) return TYAMLScalar(*value).Text;
  std::string text = FloatToStr(*value);
  if (TryStrToFloat(text) != value) return std::string(raw);  // more digits than the short form keeps
  return text.find_first_of(".E") == text.npos ? text + ".0" : text;
}

std::string TYAMLValue::ToString() const {
  std::string text;
  switch (FValueType) {
    case Null: text = "null"; break;
    case Boolean:
    case Integer:
    case Float:
    case String: text = FRawValue; break;
    case Sequence: text = "[Sequence]"; break;
    case Mapping: text = "[Mapping]"; break;
    case Set: text = "[Set]"; break;
    case Alias: text = "*" + FRawValue; break;
    case Timestamp: text = "[Unknown]"; break;
  }
  std::string tag = GetTag();
  return tag.empty() ? text : tag + " " + text;
}

// ---- Collections -----------------------------------------------------------------------------------------------------------------------

std::shared_ptr<TYAMLSequence> TYAMLCollection::Query(std::string_view path) { return TYAMLPathProcessor::Query(shared_from_this(), path); }

bool TYAMLCollection::QuerySingle(std::string_view path, TYAMLNode& value) {
  return TYAMLPathProcessor::QuerySingle(shared_from_this(), path, value);
}

void TYAMLCollection::RefuseCycle(const TYAMLNode& value) const {
  std::vector<const TYAMLValue*> open{value.get()};
  std::unordered_set<const TYAMLValue*> seen;
  while (!open.empty()) {
    const TYAMLValue* node = open.back();
    open.pop_back();
    if (node == this) throw Exception("A collection cannot hold itself");
    if (node->GetCount() == 0 || !seen.insert(node).second) continue;
    for (int i = 0; i < node->GetCount(); ++i) open.push_back(node->GetChild(i).get());
  }
}

TYAMLSequence::TYAMLSequence(const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent)
    : TYAMLSequence({Sequence}, tag, std::move(parent)) {}

TYAMLNode TYAMLSequence::GetChild(int index) const { return index >= 0 && index < GetCount() ? FItems[size_t(index)] : nullptr; }

TYAMLNode TYAMLSequence::GetItem(int index) {
  TYAMLNode item = GetChild(index);
  return item ? item : std::make_shared<TYAMLValue>(Null, "", TYAMLTagInfo(), weak_from_this());
}

TYAMLNode TYAMLSequence::GetValue(std::string_view) { throw Exception("Cannot access Values on sequence type. Use Nodes[index] instead."); }

const TYAMLNode& TYAMLSequence::At(int index) const {
  if (index < 0 || index >= GetCount()) throw Exception("Index > " + std::to_string(GetCount()));
  return FItems[size_t(index)];
}

void TYAMLSequence::SetValue(int index, const TYAMLScalar& value) {
  SetValue(index, std::make_shared<TYAMLValue>(value.ValueType, std::string(value.Text), TYAMLTagInfo(), weak_from_this()));
}

void TYAMLSequence::SetValue(int index, const TYAMLNode& value) {
  At(index);
  if (!value) throw Exception("cannot add nil to sequence");
  RefuseCycle(value);
  FItems[size_t(index)] = value;
}

void TYAMLSequence::AddValue(const TYAMLNode& value) {
  if (!value) throw Exception("cannot add nil to sequence");
  RefuseCycle(value);
  Append(value);
}

TYAMLNode TYAMLSequence::AddValue(const TYAMLScalar& value, const TYAMLTagInfo& tag) {
  auto node = std::make_shared<TYAMLValue>(value.ValueType, std::string(value.Text), tag, weak_from_this());
  Append(node);
  return node;
}

template <class T>
std::shared_ptr<T> TYAMLSequence::AppendNew(const TYAMLTagInfo& tag) {
  auto node = std::make_shared<T>(tag, weak_from_this());
  Append(node);
  return node;
}

std::shared_ptr<TYAMLMapping> TYAMLSequence::AddMapping(const TYAMLTagInfo& tag) { return AppendNew<TYAMLMapping>(tag); }
std::shared_ptr<TYAMLSequence> TYAMLSequence::AddSequence(const TYAMLTagInfo& tag) { return AppendNew<TYAMLSequence>(tag); }
std::shared_ptr<TYAMLSet> TYAMLSequence::AddSet(const TYAMLTagInfo& tag) { return AppendNew<TYAMLSet>(tag); }

void TYAMLSequence::Clear() {
  FItems.clear();
  Comments.clear();
}

TYAMLSet::TYAMLSet(const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent) : TYAMLSequence({Set}, tag, std::move(parent)) {}

void TYAMLSet::AddValue(const TYAMLNode& value) {
  if (value) TYAMLSequence::AddValue(value);
}

void TYAMLSet::Append(TYAMLNode value) {
  if (FValues.insert(Text::LowerAll(value->AsString())).second) TYAMLSequence::Append(std::move(value));
}

void TYAMLSet::Clear() {
  TYAMLSequence::Clear();
  FValues.clear();
}

// ---- Mappings --------------------------------------------------------------------------------------------------------------------------

TYAMLMapping::TYAMLMapping(const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent)
    : TYAMLCollection({Mapping}, tag, std::move(parent)) {}

size_t TYAMLMapping::Find(std::string_view key) const {
  if (FIndex) {
    auto at = FIndex->find(key);
    return at == FIndex->end() ? kMissing : at->second;
  }
  for (size_t i = 0; i < FPairs.size(); ++i) {
    if (FPairs[i].first == key) return i;
  }
  return kMissing;
}

void TYAMLMapping::Store(std::string&& key, TYAMLNode value) {
  size_t at = Find(key);
  if (at != kMissing) {
    FPairs[at].second = std::move(value);
    return;
  }
  if (FIndex) FIndex->emplace(key, FPairs.size());
  if (FPairs.empty()) FPairs.reserve(4);
  FPairs.emplace_back(std::move(key), std::move(value));
  if (FIndex || FPairs.size() < kIndexedFrom) return;
  FIndex = std::make_unique<std::map<std::string, size_t, std::less<>>>();
  for (size_t i = 0; i < FPairs.size(); ++i) FIndex->emplace(FPairs[i].first, i);
}

TYAMLNode TYAMLMapping::GetChild(int index) const { return index >= 0 && index < GetCount() ? FPairs[size_t(index)].second : nullptr; }

const std::string& TYAMLMapping::GetKey(int index) const {
  if (index < 0 || index >= GetCount()) throw Exception("List index out of bounds (" + std::to_string(index) + ")");
  return FPairs[size_t(index)].first;
}

TYAMLNode TYAMLMapping::GetValue(std::string_view key) {
  size_t at = Find(key);
  return at != kMissing ? FPairs[at].second : std::make_shared<TYAMLValue>(Null, "", TYAMLTagInfo(), weak_from_this());
}

bool TYAMLMapping::TryGetValue(std::string_view key, TYAMLNode& value) {
  size_t at = Find(key);
  value = at != kMissing ? FPairs[at].second : std::make_shared<TYAMLValue>();
  return at != kMissing;
}

TYAMLNode TYAMLMapping::Stored(std::string_view key, const TYAMLScalar& otherwise) {
  size_t at = Find(key);
  return at != kMissing ? FPairs[at].second : SetObjectValue(key, otherwise);
}

TDateTime TYAMLMapping::GetObjectDateTime(std::string_view key) {
  return Stored(key, TYAMLScalar::LocalDateTime(EncodeDateTime(100, 1, 1)))->AsLocalDateTime();
}

TDateTime TYAMLMapping::GetObjectUtcDateTime(std::string_view key) {
  return Stored(key, TYAMLScalar::UtcDateTime(EncodeDateTime(100, 1, 1)))->AsUTCDateTime();
}

std::shared_ptr<TYAMLSequence> TYAMLMapping::GetArray(std::string_view key) {
  return ContainsKey(key) ? GetValue(key)->AsSequence() : AddOrSetSequence(key);
}

std::shared_ptr<TYAMLMapping> TYAMLMapping::GetObj(std::string_view key) {
  return ContainsKey(key) ? GetValue(key)->AsMapping() : AddOrSetMapping(key);
}

void TYAMLMapping::AddOrSetValue(std::string_view key, const TYAMLNode& value) {
  if (!value) throw Exception("cannot add nil to mapping");
  RefuseCycle(value);
  Store(std::string(key), value);
}

TYAMLNode TYAMLMapping::AddOrSetValue(std::string_view key, const TYAMLScalar& value, const TYAMLTagInfo& tag) {
  auto node = std::make_shared<TYAMLValue>(value.ValueType == String && value.Text.empty() ? Null : value.ValueType,
                                           std::string(value.Text), tag, weak_from_this());
  Store(std::string(key), node);
  return node;
}

TYAMLNode TYAMLMapping::SetObjectValue(std::string_view key, const TYAMLScalar& value) {
  TYAMLTagInfo tag = value.ValueType == Timestamp ? TYAMLTagInfo("!!timestamp") : TYAMLTagInfo();
  auto node = std::make_shared<TYAMLValue>(value.ValueType, std::string(value.Text), tag, weak_from_this());
  Store(std::string(key), node);
  return node;
}

template <class T>
std::shared_ptr<T> TYAMLMapping::StoreNew(std::string_view key, const TYAMLTagInfo& tag) {
  auto node = std::make_shared<T>(tag, weak_from_this());
  Store(std::string(key), node);
  return node;
}

std::shared_ptr<TYAMLSequence> TYAMLMapping::AddOrSetSequence(std::string_view key, const TYAMLTagInfo& tag) {
  return StoreNew<TYAMLSequence>(key, tag);
}
std::shared_ptr<TYAMLMapping> TYAMLMapping::AddOrSetMapping(std::string_view key, const TYAMLTagInfo& tag) {
  return StoreNew<TYAMLMapping>(key, tag);
}
std::shared_ptr<TYAMLSet> TYAMLMapping::AddOrSetSet(std::string_view key, const TYAMLTagInfo& tag) { return StoreNew<TYAMLSet>(key, tag); }

void TYAMLMapping::MergeMapping(const TYAMLMapping& source) {
  for (const auto& entry : source.FPairs) {
    if (ContainsKey(entry.first)) continue;
    TYAMLNode value = entry.second;
    std::string text = value->AsString();
    if (value->IsBoolean()) text = value->AsBoolean() ? "True" : "False";
    if (value->IsNumeric()) text = value->NumberText();
    if (value->IsNull()) value = std::make_shared<TYAMLValue>(Null, "", TYAMLTagInfo(), weak_from_this());
    else if (value->GetValueType() <= String) {
      value = std::make_shared<TYAMLValue>(value->GetValueType(), std::move(text), value->GetTagInfo(), weak_from_this());
    }
    Store(std::string(entry.first), value);
  }
}

void TYAMLMapping::Clear() {
  FPairs.clear();
  FIndex.reset();
  Comments.clear();
  SetComment("");
}

}  // namespace Brantex
