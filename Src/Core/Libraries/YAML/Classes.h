#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "Core/Libraries/YAML/TagInfo.h"
#include "Core/Libraries/YAML/Utils.h"
#include "Platform/DateTime.h"

// The nodes that a YAML or JSON text is read into and written from.
namespace Brantex {

enum class TYAMLValueType : uint8_t { Null, Boolean, Integer, Float, String, Sequence, Mapping, Set, Timestamp, Alias };

class TYAMLValue;
class TYAMLCollection;
class TYAMLSequence;
class TYAMLSet;
class TYAMLMapping;
using TYAMLNode = std::shared_ptr<TYAMLValue>;

// A value of the program on its way into a node.
struct TYAMLScalar {
  TYAMLScalar(bool value) : ValueType(TYAMLValueType::Boolean), Text(value ? "true" : "false") {}
  template <class T>
  requires std::is_integral_v<T> TYAMLScalar(T value) : ValueType(TYAMLValueType::Integer), Text(std::to_string(value)) {}
  TYAMLScalar(double value);
  TYAMLScalar(std::string_view value) : ValueType(TYAMLValueType::String), Text(value) {}
  TYAMLScalar(const std::string& value) : TYAMLScalar(std::string_view(value)) {}
  TYAMLScalar(const char* value) : TYAMLScalar(std::string_view(value)) {}
  static TYAMLScalar Currency(int64_t tenThousandths);
  static TYAMLScalar LocalDateTime(TDateTime value);
  static TYAMLScalar UtcDateTime(TDateTime value);

  TYAMLValueType ValueType;
  std::string Text;
};

// One node of a document. A scalar keeps its text as it was read and converts it on each call; an accessor of another kind raises.
class TYAMLValue : public std::enable_shared_from_this<TYAMLValue> {
 public:
  TYAMLValue() = default;  // null
  // A standard tag ("!!int") decides the kind of a scalar; a text that does not fit it raises.
  TYAMLValue(TYAMLValueType type, std::string&& rawValue, const TYAMLTagInfo& tag = {}, std::weak_ptr<TYAMLValue> parent = {});
  virtual ~TYAMLValue() = default;
  TYAMLValue(const TYAMLValue&) = delete;
  TYAMLValue& operator=(const TYAMLValue&) = delete;

  TYAMLValueType GetValueType() const { return FValueType; }
  const std::string& GetRawValue() const { return FRawValue; }
  TYAMLNode GetParent() const { return FParent.lock(); }                               // the collection that made the node
  std::string GetComment() const { return FNotes ? FNotes->Comment : std::string(); }  // what follows it on its line, without "#"
  void SetComment(std::string_view comment);
  std::string GetTag() const { return FNotes ? FNotes->Tag.ToString() : std::string(); }
  TYAMLTagInfo GetTagInfo() const { return FNotes ? FNotes->Tag : TYAMLTagInfo(); }
  void SetTag(const TYAMLTagInfo& tag);  // never changes the kind

  // The member of a mapping. A missing key gives a new null node; a node that is no mapping raises.
  virtual TYAMLNode GetValue(std::string_view key);
  virtual bool TryGetValue(std::string_view key, TYAMLNode& value);
  virtual int GetCount() const { return 0; }
  virtual TYAMLNode GetChild(int index) const { return {}; }  // an item of a sequence or set, a value of a mapping; null out of range

  bool IsNull() const { return FValueType == TYAMLValueType::Null; }
  bool IsBoolean() const { return FValueType == TYAMLValueType::Boolean; }
  bool IsInteger() const { return FValueType == TYAMLValueType::Integer; }
  bool IsFloat() const { return FValueType == TYAMLValueType::Float; }
  bool IsString() const { return FValueType == TYAMLValueType::String; }
  bool IsSequence() const { return FValueType == TYAMLValueType::Sequence; }
  bool IsMapping() const { return FValueType == TYAMLValueType::Mapping; }
  bool IsSet() const { return FValueType == TYAMLValueType::Set; }
  bool IsTimeStamp() const { return FValueType == TYAMLValueType::Timestamp; }
  bool IsAlias() const { return FValueType == TYAMLValueType::Alias; }
  bool IsCollection() const { return IsSequence() || IsMapping() || IsSet(); }
  bool IsScalar() const { return !IsCollection() && !IsAlias(); }
  bool IsNumeric() const { return IsInteger() || IsFloat(); }

  bool AsBoolean() const;
  int64_t AsInteger() const;  // a text above the signed range gives its bit pattern
  double AsFloat() const;
  int64_t AsCurrency() const;                         // the amount of a float times 10,000
  std::string AsString() const { return FRawValue; }  // any kind; empty for null and collections
  TDateTime AsLocalDateTime() const;
  TDateTime AsUTCDateTime() const;
  std::shared_ptr<TYAMLSequence> AsSequence();  // not for a set
  std::shared_ptr<TYAMLMapping> AsMapping();
  std::shared_ptr<TYAMLSet> AsSet();
  std::shared_ptr<TYAMLCollection> AsCollection();

  // An integer or float as decimal text that is read back as the same value of the same kind.
  std::string NumberText() const;
  std::string ToString() const;  // for people: "[Mapping]", "null", the text, behind the tag

 protected:
  struct TCollectionKind {
    TYAMLValueType Type;
  };
  TYAMLValue(TCollectionKind kind, const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent);

 private:
  struct TNotes {
    TYAMLTagInfo Tag;
    std::string Comment;
  };
  void ApplyTagConversion(const TYAMLTagInfo& tag);
  TNotes& Notes();

  TYAMLValueType FValueType = TYAMLValueType::Null;
  std::string FRawValue;
  std::weak_ptr<TYAMLValue> FParent;
  std::unique_ptr<TNotes> FNotes;  // few nodes have any
};

// What sequences, sets and mappings share. A node may stand in several collections; one that would hold itself is refused.
class TYAMLCollection : public TYAMLValue {
 public:
  std::vector<std::string> Comments;  // the comment lines above it, without "#"
  virtual void Clear() = 0;

  // The nodes that a path such as "$.items[0].name" selects, this collection being "$". See TYAMLPathProcessor.
  std::shared_ptr<TYAMLSequence> Query(std::string_view path);
  bool QuerySingle(std::string_view path, TYAMLNode& value);

 protected:
  using TYAMLValue::TYAMLValue;
  void RefuseCycle(const TYAMLNode& value) const;
};

// Items in order. The typed getters and SetValue raise "Index > n" for an index out of range.
class TYAMLSequence : public TYAMLCollection {
 public:
  explicit TYAMLSequence(const TYAMLTagInfo& tag = {}, std::weak_ptr<TYAMLValue> parent = {});

  int GetCount() const override { return int(FItems.size()); }
  TYAMLNode GetChild(int index) const override;
  TYAMLNode GetItem(int index);  // a new null node out of range
  TYAMLNode GetValue(std::string_view key) override;

  std::string GetString(int index) const { return At(index)->AsString(); }
  int GetInt(int index) const { return int(At(index)->AsInteger()); }
  int64_t GetLong(int index) const { return At(index)->AsInteger(); }
  uint64_t GetULong(int index) const { return uint64_t(At(index)->AsInteger()); }
  double GetFloat(int index) const { return At(index)->AsFloat(); }
  int64_t GetCurrency(int index) const { return At(index)->AsCurrency(); }
  TDateTime GetDateTime(int index) const { return At(index)->AsLocalDateTime(); }
  TDateTime GetUtcDateTime(int index) const { return At(index)->AsUTCDateTime(); }
  bool GetBool(int index) const { return At(index)->AsBoolean(); }
  std::shared_ptr<TYAMLSequence> GetArray(int index) const { return At(index)->AsSequence(); }
  std::shared_ptr<TYAMLMapping> GetObj(int index) const { return At(index)->AsMapping(); }

  void SetValue(int index, const TYAMLScalar& value);
  void SetValue(int index, const TYAMLNode& value);
  virtual void AddValue(const TYAMLNode& value);
  TYAMLNode AddValue(const TYAMLScalar& value, const TYAMLTagInfo& tag = {});
  std::shared_ptr<TYAMLMapping> AddMapping(const TYAMLTagInfo& tag = {});
  std::shared_ptr<TYAMLSequence> AddSequence(const TYAMLTagInfo& tag = {});
  std::shared_ptr<TYAMLSet> AddSet(const TYAMLTagInfo& tag = {});
  void Clear() override;

 protected:
  TYAMLSequence(TCollectionKind kind, const TYAMLTagInfo& tag, std::weak_ptr<TYAMLValue> parent)
      : TYAMLCollection(kind, tag, std::move(parent)) {}
  virtual void Append(TYAMLNode value) { FItems.push_back(std::move(value)); }

 private:
  friend class TYAMLParser;
  friend class TYAMLPathProcessor;
  const TYAMLNode& At(int index) const;
  template <class T>
  std::shared_ptr<T> AppendNew(const TYAMLTagInfo& tag);
  std::vector<TYAMLNode> FItems;
};

// A sequence that keeps each member text once, without regard to case. All nulls and collections have the same, empty text.
class TYAMLSet : public TYAMLSequence {
 public:
  explicit TYAMLSet(const TYAMLTagInfo& tag = {}, std::weak_ptr<TYAMLValue> parent = {});
  using TYAMLSequence::AddValue;
  void AddValue(const TYAMLNode& value) override;  // no node is ignored
  void Clear() override;

 protected:
  void Append(TYAMLNode value) override;

 private:
  friend class TYAMLParser;
  std::set<std::string> FValues;
};

// Values under keys, in the order in which the keys came in. Keys compare exactly. A typed getter stores a default under a missing key.
class TYAMLMapping : public TYAMLCollection {
 public:
  explicit TYAMLMapping(const TYAMLTagInfo& tag = {}, std::weak_ptr<TYAMLValue> parent = {});

  int GetCount() const override { return int(FPairs.size()); }
  TYAMLNode GetChild(int index) const override;
  const std::string& GetKey(int index) const;
  bool ContainsKey(std::string_view key) const { return Find(key) != kMissing; }
  TYAMLNode GetValue(std::string_view key) override;
  bool TryGetValue(std::string_view key, TYAMLNode& value) override;

  std::string GetObjectString(std::string_view key) { return Stored(key, "")->AsString(); }
  int GetObjectInt(std::string_view key) { return int(GetObjectLong(key)); }
  int64_t GetObjectLong(std::string_view key) { return Stored(key, 0)->AsInteger(); }
  uint64_t GetObjectULong(std::string_view key) { return uint64_t(GetObjectLong(key)); }
  double GetObjectFloat(std::string_view key) { return Stored(key, 0.0)->AsFloat(); }
  int64_t GetObjectCurrency(std::string_view key) { return Stored(key, 0.0)->AsCurrency(); }
  TDateTime GetObjectDateTime(std::string_view key);
  TDateTime GetObjectUtcDateTime(std::string_view key);
  bool GetObjectBool(std::string_view key) { return Stored(key, false)->AsBoolean(); }
  std::shared_ptr<TYAMLSequence> GetArray(std::string_view key);
  std::shared_ptr<TYAMLMapping> GetObj(std::string_view key);

  // Adds the key or replaces its value; a replaced key keeps its place.
  void AddOrSetValue(std::string_view key, const TYAMLNode& value);
  TYAMLNode AddOrSetValue(std::string_view key, const TYAMLScalar& value, const TYAMLTagInfo& tag = {});  // an empty text becomes null
  TYAMLNode SetObjectValue(std::string_view key, const TYAMLScalar& value);                               // an empty text stays one
  std::shared_ptr<TYAMLSequence> AddOrSetSequence(std::string_view key, const TYAMLTagInfo& tag = {});
  std::shared_ptr<TYAMLMapping> AddOrSetMapping(std::string_view key, const TYAMLTagInfo& tag = {});
  std::shared_ptr<TYAMLSet> AddOrSetSet(std::string_view key, const TYAMLTagInfo& tag = {});
  void Clear() override;

 private:
  friend class TYAMLParser;
  static constexpr size_t kMissing = size_t(-1);
  size_t Find(std::string_view key) const;
  void Store(std::string&& key, TYAMLNode value);
  TYAMLNode Stored(std::string_view key, const TYAMLScalar& otherwise);
  template <class T>
  std::shared_ptr<T> StoreNew(std::string_view key, const TYAMLTagInfo& tag);
  // Takes the entries of the other mapping whose keys are missing here. Scalars are copied, collections shared.
  void MergeMapping(const TYAMLMapping& source);

  std::vector<std::pair<std::string, TYAMLNode>> FPairs;
  std::unique_ptr<std::map<std::string, size_t, std::less<>>> FIndex;  // only when there are many keys
};

}  // namespace Brantex
