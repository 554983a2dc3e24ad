/*
 * Checks how YAML nodes convert their text and how collections store, find and refuse nodes.
 * Scalar tests build a node directly from a kind and a text, then convert it. Collection tests
 * make their nodes with make_shared, since children refer back to the collection that made them.
 * Expected failures are compared by message where the wording matters, otherwise by exception
 * type.
 */
#include "Core/Libraries/YAML/Classes.h"

#include <cmath>

using namespace Brantex;
using enum TYAMLValueType;

namespace {
template <class F>
std::string ErrorOf(F call) {
  // A call that raises nothing gives "none", so a missing error shows up as a text mismatch.
  // Exceptions not derived from Exception pass through to the test framework.
  try {
    call();
    return "none";
  } catch (const Exception& e) {
    return e.what();
  }
}
int64_t IntegerOf(const char* text) { return TYAMLValue(Integer, text).AsInteger(); }
}  // namespace

TEST(YAMLValue, ConvertsIntegers) {
  // Eight hex digits are read as a signed 32-bit number, so 0XFFFFFFFF gives -1. The last text is
  // 2^64 - 1, whose 64-bit pattern is also -1; with a plus sign it is refused below.
  const std::pair<const char*, int64_t> cases[] = {{" 42 ", 42}, {"", 0},      {"0x1F", 31}, {"0XFFFFFFFF", -1},
                                                   {"0o17", 15}, {"0B101", 5}, {"-7", -7},   {"18446744073709551615", -1}};
  for (auto& [text, value] : cases) EXPECT_EQ(IntegerOf(text), value) << text;
  EXPECT_EQ(ErrorOf([] { IntegerOf("0o19"); }), "Invalid octal digit \"9\" in value \"0o19\"");
  for (const char* text : {"0b", "+18446744073709551615", "12x"}) EXPECT_THROW(IntegerOf(text), EConvertError) << text;
}

TEST(YAMLValue, ConvertsFloatsAndBooleansOfTheirKindOnly) {
  EXPECT_TRUE(std::isnan(TYAMLValue(Float, ".NaN").AsFloat()));
  EXPECT_EQ(TYAMLValue(Float, "-.Inf").AsFloat(), -INFINITY);
  EXPECT_EQ(TYAMLValue(Float, "1.5e3").AsFloat(), 1500);
  // 12.34567 times 10,000 is 123456.7, which must round up; cutting off would give 123456.
  EXPECT_EQ(TYAMLValue(Float, "12.34567").AsCurrency(), 123457);
  EXPECT_THROW(TYAMLValue(Float, "1,5").AsFloat(), EConvertError);
  EXPECT_TRUE(TYAMLValue(Boolean, "Yes").AsBoolean());
  EXPECT_FALSE(TYAMLValue(Boolean, "off").AsBoolean());
  EXPECT_EQ(ErrorOf([] { TYAMLValue(String, "true").AsBoolean(); }), "Value is not a boolean");
  EXPECT_EQ(ErrorOf([] { TYAMLValue(Float, "3").AsInteger(); }), "Value is not an integer");
  EXPECT_EQ(ErrorOf([] { TYAMLValue(Integer, "3").AsFloat(); }), "Value is not a float");
}

TEST(YAMLValue, TakesTheKindOfItsStandardTag) {
  EXPECT_EQ(TYAMLValue(String, "12", "!!int").AsInteger(), 12);
  EXPECT_EQ(TYAMLValue(String, "$1F", "!!int").AsInteger(), 31);
  EXPECT_EQ(TYAMLValue(String, "x", "!!null").ToString(), "!!null null");
  // The constructor itself raises here, before any accessor is called.
  EXPECT_EQ(ErrorOf([] { TYAMLValue(String, "maybe", "!!bool"); }), "Invalid boolean value \"maybe\" for !!bool tag");
  TYAMLValue later(String, "12");
  later.SetTag("!!int");
  EXPECT_TRUE(later.IsString());
}

TEST(YAMLCollections, AnswerMissingItems) {
  auto sequence = std::make_shared<TYAMLSequence>();
  EXPECT_TRUE(sequence->GetItem(0)->IsNull());
  // The null node knows its parent but is not stored, so reading index 0 still raises below.
  EXPECT_EQ(sequence->GetItem(0)->GetParent(), sequence);
  EXPECT_EQ(ErrorOf([&] { sequence->GetString(0); }), "Index > 0");

  auto mapping = std::make_shared<TYAMLMapping>();
  TYAMLNode node;
  EXPECT_TRUE(mapping->GetValue("a")->IsNull());
  EXPECT_FALSE(mapping->TryGetValue("a", node));
  // The node began as an empty pointer, so a failed lookup must still set it to a null node.
  EXPECT_TRUE(node->IsNull());
  EXPECT_EQ(mapping->GetCount(), 0);
  EXPECT_EQ(mapping->GetObjectInt("a"), 0);  // a typed getter stores its default
  EXPECT_TRUE(mapping->GetValue("a")->IsInteger());
  // The key now holds the integer 0, so the float default no longer applies and the kind is
  // refused.
  EXPECT_EQ(ErrorOf([&] { mapping->GetObjectFloat("a"); }), "Value is not a float");
  EXPECT_EQ(ErrorOf([&] { mapping->GetValue("a")->GetValue("b"); }), "Cannot access Values on non-mapping type");
  EXPECT_EQ(ErrorOf([&] { mapping->GetValue("a")->TryGetValue("b", node); }), "Cannot access values on non-mapping type");
}

TEST(YAMLCollections, KeepTheOrderOfTheirKeysHoweverManyThereAre) {
  auto mapping = std::make_shared<TYAMLMapping>();
  for (int i = 0; i < 100; ++i) mapping->AddOrSetValue("Key" + std::to_string(i), i);
  // The key differs from "Key3" only in case, so it becomes entry 101. Replacing "Key3" next
  // leaves it at index 3.
  mapping->AddOrSetValue("key3", "");
  mapping->AddOrSetValue("Key3", "new");
  EXPECT_EQ(mapping->GetCount(), 101);
  EXPECT_EQ(mapping->GetKey(3), "Key3");
  EXPECT_EQ(mapping->GetObjectString("Key3"), "new");
  EXPECT_TRUE(mapping->GetValue("key3")->IsNull());
  EXPECT_EQ(mapping->GetObjectInt("Key99"), 99);
}

TEST(YAMLCollections, SetsKeepEachTextOnce) {
  auto set = std::make_shared<TYAMLSet>();
  // Case folding reaches beyond ASCII: the last two texts are one letter in both cases, leaving
  // three members.
  for (const char* text : {"a", "A", "b", "\u00c4", "\u00e4"}) set->AddValue(text);
  EXPECT_EQ(set->GetCount(), 3);
  // Both mappings count as the same empty text, so only the first is added.
  set->AddMapping();
  set->AddMapping();
  EXPECT_EQ(set->GetCount(), 4);
  EXPECT_EQ(ErrorOf([&] { set->AsSequence(); }), "Value is not a sequence");
}

TEST(YAMLCollections, RefuseToHoldThemselves) {
  auto outer = std::make_shared<TYAMLMapping>();
  auto inner = std::make_shared<TYAMLSequence>();
  outer->AddOrSetValue("inner", inner);
  // The outer mapping already holds the sequence; shared pointers in a ring would never be freed.
  EXPECT_THROW(inner->AddValue(outer), Exception);
  EXPECT_THROW(outer->AddOrSetValue("self", outer), Exception);
}

TEST(YAMLScalar, WritesValuesInOneForm) {
  EXPECT_EQ(TYAMLScalar::Currency(-12500).Text, "-1.25");
  // Fifteen significant digits are written.
  EXPECT_EQ(TYAMLScalar(1.0 / 3).Text, "0.333333333333333");
  EXPECT_EQ(TYAMLScalar(uint64_t(-1)).Text, "18446744073709551615");
  auto mapping = std::make_shared<TYAMLMapping>();
  // The same value is stored as local time and as UTC; each must be read back by its matching
  // getter.
  TDateTime when = EncodeDateTime(2024, 2, 29, 13, 5, 9, 7);
  mapping->SetObjectValue("local", TYAMLScalar::LocalDateTime(when));
  mapping->SetObjectValue("utc", TYAMLScalar::UtcDateTime(when));
  EXPECT_EQ(mapping->GetObjectString("utc"), "2024-02-29T13:05:09.007Z");
  EXPECT_EQ(mapping->GetObjectDateTime("local"), when);
  EXPECT_EQ(mapping->GetObjectUtcDateTime("utc"), when);
}
