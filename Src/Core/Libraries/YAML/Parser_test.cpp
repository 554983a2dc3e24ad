/*
 * Checks the parser from outside, through the loading functions of TYAML. Most tests are tables: a
 * text is loaded, its root is written back as JSON on one line, and the result is compared, which
 * shows structure and scalar types at once. Failures are compared by message and place. What JSON
 * cannot show, such as timestamps, tags, versions and comments, is asked of the nodes directly.
 */
#include "Core/Libraries/YAML/YAML.h"

using namespace Brantex;
using testing::HasSubstr;

namespace {

// Pretty printing is off so that a result fits on one line of a table.
std::string AsJSON(const TYAMLDocument& document) {
  TYAMLEmitOptions options;
  options.PrettyPrint = false;
  return TYAML::WriteToJSONString(*document.GetRoot(), options);
}

// Gives "none" when nothing is thrown, so a text that is wrongly accepted shows up as a mismatch.
// Other kinds of exceptions are not caught and fail the test.
std::string ErrorOf(std::string_view text, bool json) {
  try {
    TYAML::LoadFromString(text, {.JSONMode = json});
    return "none";
  } catch (const EYAMLParseException& e) {
    return e.what();
  }
}

// A text in YAML mode and the JSON expected for its root.
struct TCase {
  const char* Text;
  const char* Result;
};

}  // namespace

// Covers where a value ends: empty values, sequences right below their key, comments at odd
// columns, and texts that go on over several lines. In such a text a line break becomes a space
// and an empty line becomes a break, written as \r\n. The set with a, A and b keeps two members,
// because its members are compared without regard to case.
TEST(YAMLParser, ReadsBlocksByTheirIndentation) {
  const TCase cases[] = {
      {"", "null"},
      {"a:\nb: 1", R"({"a":null,"b":1})"},
      {"x:\n- c: 3\ny: 4\n", R"({"x":[{"c":3}],"y":4})"},
      {"x:\n  - c: 3\n\n    d: 4\n # between\n\n  - e\ny: 5", R"({"x":[{"c":3,"d":4},"e"],"y":5})"},
      {"a:\n  # b: 1\nc: 2", R"({"a":null,"c":2})"},
      {"- \n- b\n-\n  - c\n- - d\n  - e\n", R"([null,"b",["c"],["d","e"]])"},
      {"a:\n    b: 1\n  # aside\n\n    c: 2\nd:", R"({"a":{"b":1,"c":2},"d":null})"},
      {"a: one\n  two:2 * [3]\n\n  - four\n  # five\nb:\n  six\n  seven\nc: 1\n  d: 2",
       R"({"a":"one two:2 * [3]\r\n- four","b":"six seven","c":1,"d":2})"},
      {"a: !!str\nb: !point {x: 1}\nc: !!int 5 # five", R"({"a":"","b":{"x":1},"c":5})"},
      {"- &one {x: 1}\n- *one\n- &two\n  y: 2\n- <<: *one\n  x: 3\n- <<: [*one, *two]",
       R"([{"x":1},{"x":1},{"y":2},{"x":3},{"x":1,"y":2}])"},
      {"!!set\n? a\n? A\n? b", R"(["a","b"])"},
      {"!!set {a: 1, b: 2}", R"(["a","b"])"},
  };
  // The text is printed with a failure, since all cases share this line.
  for (auto& [text, result] : cases) EXPECT_EQ(AsJSON(TYAML::LoadFromString(text)), result) << text;
}

// Pins down when a colon separates: "a:b" makes an entry, yet "nginx:1.25" as an item stays whole,
// and "build:web: 1" has the key "build:web". The cases further down fix which words and numbers
// get a type: Null is null but NULL is a text, and +5 is a number but .5 is not. 0x1F is 31, while
// the address of 18 hex digits exceeds 64 bits and stays a text.
TEST(YAMLParser, KeepsPlainTextsWhole) {
  const TCase cases[] = {
      {"a: hello, world [1] {2}", R"({"a":"hello, world [1] {2}"})"},
      {"a: 5GB\nb: --verbose\nc: 12:30\nd: 10.0.0.1\ne: -1\nf: 1_000",
       R"({"a":"5GB","b":"--verbose","c":"12:30","d":"10.0.0.1","e":-1,"f":1000})"},
      {"- http://host:80/x\n- nginx:1.25\n- 8080:80\n- ::1\n- a: b:c", R"(["http://host:80/x","nginx:1.25","8080:80","::1",{"a":"b:c"}])"},
      {"a:b", R"({"a":"b"})"},
      {":x", R"(":x")"},
      {":level: 1\n::1: 2", R"({":level":1,"::1":2})"},
      {"build:web: 1\nFn::Join:\n- {Fn::Sub: x, a:b}\nat:10:30\na:b c: d",
       R"({"build:web":1,"Fn::Join":[{"Fn::Sub":"x","a":"b"}],"at":"10:30","a":"b c: d"})"},
      {"a: ---\n %b: 1", R"({"a":"---","%b":1})"},
      {"a:\n  https://host/x", R"({"a":"https://host/x"})"},
      {"lang: C# # why\nurl: http://h/p#top", R"({"lang":"C#","url":"http://h/p#top"})"},
      {"&a foo:\n  bar: 1\nb: !t\n  x: 2", R"({"foo":{"bar":1},"b":{"x":2}})"},
      {"- &a foo:\n    bar: 1\n  b: 2", R"([{"foo":{"bar":1},"b":2}])"},
      {"--- foo:\n  bar: 1", R"({"foo":{"bar":1}})"},
      {"commit: 0b8f3c2d\nhex: 0x1F\naddress: 0x123456789abcdef012", R"({"commit":"0b8f3c2d","hex":31,"address":"0x123456789abcdef012"})"},
      {"a: yes\nb: Off\nc: ~\nd: Null\ne: NULL\nf: No\ng: .5\nh: +5\ni: 1e5",
       R"({"a":true,"b":false,"c":null,"d":null,"e":"NULL","f":"No","g":".5","h":5,"i":100000.0})"},
      {"a: 2001-12-14 21:59:43.10 -5\nb: 2001-13-01", R"({"a":"2001-12-14 21:59:43.10 -5","b":"2001-13-01"})"},
  };
  for (auto& [text, result] : cases) EXPECT_EQ(AsJSON(TYAML::LoadFromString(text)), result) << text;
  // In JSON a timestamp could not be told from a string, so the node itself is asked. Month 13
  // makes the second one a plain string.
  EXPECT_TRUE(TYAML::LoadFromString("2001-12-14 21:59:43").GetRoot()->IsTimeStamp());
  EXPECT_TRUE(TYAML::LoadFromString("a: 2001-13-01").GetRoot()->GetValue("a")->IsString());
}

// Two escapes that form a surrogate pair give one character, and a lone half becomes U+FFFD. For
// block texts, the plain mark keeps one final break, "+" keeps them all and "-" none. With "|2"
// below a key indented by 2, the text starts at 4 spaces, so the line with 6 keeps 2 of them.
TEST(YAMLParser, ReadsQuotedAndBlockTexts) {
  const TCase cases[] = {
      {R"(- "\u00e9\x41\U0001F600\ud83d\ude00\ud83d!\e")", "[\"\u00e9A\\uD83D\\uDE00\\uD83D\\uDE00\uFFFD!\\u001B\"]"},
      {"- 'it''s \\n'\n- \"a\\\n   b\"", R"(["it's \\n","ab"])"},
      {"a: |\n  x\n   y\n\nb: 1", R"({"a":"x\r\n y\r\n","b":1})"},
      {"a: |+\n  x\n\nb: |-\n  y\n\nc: 1", R"({"a":"x\r\n\r\n","b":"y","c":1})"},
      {"a: >\n  one\n  two\n\n  three\n    four\n  five", R"({"a":"one two\r\nthree\r\n  four\r\nfive\r\n"})"},
      {"x:\n  a: |2\n      deep\n    text\n  b: 1", R"({"x":{"a":"  deep\r\ntext\r\n","b":1}})"},
      {"a: |\nb: >=1.2\nc: | # why\n  text", R"({"a":"","b":">=1.2","c":"text\r\n"})"},
  };
  for (auto& [text, result] : cases) EXPECT_EQ(AsJSON(TYAML::LoadFromString(text)), result) << text;
}

// Tabs, empty lines and commas at the start of a line do not matter around and between brackets,
// and both modes have to give the same result.
TEST(YAMLParser, ReadsJSONHoweverItIsLaidOut) {
  const char* text = "\n\t{\"a\":1\n\n,\t\"b\" : [\n]\r\n\n\t\t, \"c\": {\"url\":\"http:\\/\\/x\" , \"n\":-1.5e+3}\n   }\n";
  for (bool json : {false, true}) {
    EXPECT_EQ(AsJSON(TYAML::LoadFromString(text, {.JSONMode = json})), R"({"a":1,"b":[],"c":{"url":"http://x","n":-1500.0}})");
  }
}

// The messages are compared as substrings, so the JSON cases near the end can leave out the place.
// Columns do not count bytes: in the second case the "&" is the 11th byte, but column 8 is
// reported. An unfinished text is reported just behind its end, as in "[1, 2" with column 6.
TEST(YAMLParser, TellsWhatIsWrongAndWhere) {
  const struct {
    bool JSON;
    const char *Text, *Error;
  } cases[] = {
      {false, "a: 1\n\tb: 2", "Tabs are not allowed for indentation in YAML at line 2, column 2"},
      {false, "\"\u00e9\U0001F600\": &", "Invalid anchor name at line 1, column 8"},
      {false, "[1, 2", "Unexpected end of file in flow sequence (missing \"]\") at line 1, column 6"},
      {false, "{\"a\": 1 \"b\": 2}", "Expected \",\" or \"}\" in flow mapping at line 1, column 9"},
      {false, "[1, 2] x", "Unexpected text after closing bracket at line 1, column 8"},
      {false, "a: [1] ]", "Unexpected token in value context : RBracket at line 1, column 8"},
      {false, "a: 1\nb 2\nc: 3", "Missing colon after key \"b 2\" at line 2, column 1"},
      {false, "a:\n    - x\n  - y\nb: 1", "Unexpected token in value context : SequenceItem at line 3, column 3"},
      {false, "steps:\n  - run\n    with: x\nb: 1", "Unexpected token in value context : Value at line 3, column 5"},
      {false, "Service\nUnavailable", "Missing colon after key \"Service\" at line 1, column 1"},
      {false, "a: 'x", "Unterminated quoted string at line 1, column 6"},
      {false, "&a [1, *a]", "Undefined alias \"a\" at line 1, column 8"},
      {false, "a: !!int abc", "Invalid integer value \"abc\" for !!int tag at line 1, column 10"},
      {false, "%YAML 2.0\n--- a", "Unsupported YAML version 2.0 - major version 2 not supported at line 1, column 1"},
      {false, "? a\n: 1", "complex keys in non flow format are not currently supported at line 2, column 1"},
      {false, "{? a: 1}", "Expected key in flow mapping at line 1, column 2"},
      {false, "a: @foo", "Invalid characters in unquoted string: \"@foo\" at line 1, column 4"},
      {true, "{a: 1}", "Object keys must be quoted strings in JSON at line 1, column 2"},
      {true, "{\"a\": 1,}", "Expected key in flow mapping at line 1, column 9"},
      {true, "[1,,2]", "Missing array element: consecutive commas are not allowed in JSON at line 1, column 4"},
      {true, "[1,2,]", "Missing array element: trailing comma is not allowed in JSON at line 1, column 6"},
      {true, "['a']", "Single-quoted strings are not valid in JSON at line 1, column 2"},
      {true, "[01]", "Numbers with leading zeros are not valid in JSON"},
      {true, "[1e+]", "Invalid number format in JSON: exponent must have at least one digit after e/E"},
      {true, "[0x1F]", "Invalid number format in JSON: \"0x1F\". JSON does not support hex, octal, or binary number literals."},
      {true, "[True]", "Invalid literal value in JSON: \"True\". JSON only supports true, false, null, numbers, and quoted strings."},
      {true, "[\"\\x41\"]", "Invalid escape sequence in JSON: \\x is not supported"},
      {true, "[\"a\nb\"]", "Literal line breaks are not allowed in JSON strings. Use \\n for newlines."},
  };
  for (auto& [json, text, error] : cases) EXPECT_THAT(ErrorOf(text, json), HasSubstr(error)) << text;
}

// By default the later value wins but the entry keeps its first place, so a comes before b. In
// strict mode a key that overrides a merged one is still allowed.
TEST(YAMLParser, RefusesTheSecondOfTwoEqualKeysOnRequest) {
  TYAMLParserOptions strict{.DuplicateKeyBehavior = TYAMLDuplicateKeyBehavior::Error};
  EXPECT_EQ(AsJSON(TYAML::LoadFromString("a: 1\nb: 2\na: 3")), R"({"a":3,"b":2})");
  EXPECT_THROW(TYAML::LoadFromString("a: 1\na: 3", strict), EYAMLParseException);
  EXPECT_EQ(AsJSON(TYAML::LoadFromString("x: &x {a: 1}\ny:\n  <<: *x\n  a: 2", strict)), R"({"x":{"a":1},"y":{"a":2}})");
}

// Each text has to end in an orderly failure instead of exhausting the stack. The units cover the
// ways to nest, including tags and anchors, which also take a level each.
TEST(YAMLParser, GivesUpOnTextsThatWouldExhaustTheMachine) {
  auto repeat = [](std::string_view text, int count) {
    std::string out;
    for (int i = 0; i < count; ++i) out += text;
    return out;
  };
  for (const char* unit : {"[", "{a: ", "- ", "!x ", "!!set [", "&a [", "? "}) {
    EXPECT_THAT(ErrorOf(repeat(unit, 100000), false), HasSubstr("Maximum nesting depth exceeded")) << unit;
  }
  // Here the nesting comes from indentation alone; 200 levels are already too many.
  std::string stairs;  // each line one level deeper
  for (int i = 0; i < 200; ++i) stairs += std::string(size_t(i), ' ') + "a:\n";
  EXPECT_THAT(ErrorOf(stairs, false), HasSubstr("Maximum nesting depth exceeded"));
  // No line is nested deeply, but each wraps the one before through an alias. The recorded depth
  // grows by 3 a line: 1 for a0, 4 for a1, 7 for a2.
  std::string chain = "- &a0 x\n";  // shallow text, deep tree
  for (int i = 1; i < 1000; ++i) chain += "- &a" + std::to_string(i) + " [*a" + std::to_string(i - 1) + "]\n";
  EXPECT_THAT(ErrorOf(chain, false), HasSubstr("Maximum nesting depth exceeded"));
}

// The four documents are a mapping with an anchor, a sequence with a tag directive, an empty one
// between two start marks, and a text. The second has to be back at version 1.2, which shows that
// directives end with their document.
TEST(YAMLParser, ReadsAStreamOfDocuments) {
  auto documents =
      TYAML::LoadAllFromString("%YAML 1.1\n--- &x\na: 1\n...\n# next\n%TAG ! tag:example,2000:\n---\n- !pt 2\n---\n--- last\n");
  // Stops the test here on a wrong count, because the lines below index the vector.
  ASSERT_EQ(documents.size(), 4u);
  EXPECT_EQ(documents[0].GetVersion().ToString(), "1.1");
  EXPECT_EQ(documents[1].GetVersion().ToString(), "1.2");
  EXPECT_EQ(documents[1].AsSequence()->GetItem(0)->GetTag(), "!<tag:example,2000:pt>");
  EXPECT_TRUE(documents[2].IsNull());
  EXPECT_EQ(documents[3].GetRoot()->AsString(), "last");
  // An anchor of the first document is unknown in the second.
  EXPECT_THROW(TYAML::LoadAllFromString("- &a 1\n---\n- *a"), EYAMLParseException);
  // In each of these, something stands behind a complete root and must raise an error instead of
  // being dropped.
  for (const char* lost : {"- a\n- b\nx: 1", "- a\n-b", "[1]\n]"}) EXPECT_THROW(TYAML::LoadFromString(lost), EYAMLParseException) << lost;
}

// The comment at the top is not given to the root. It waits and ends up with the mapping under b,
// the first nested collection, ahead of the comment right above that key.
TEST(YAMLParser, KeepsComments) {
  auto root = TYAML::LoadFromString("# file\na: 1 # one\n# below\nb:\n  c: 2\nd: [1, 2] # list").GetRoot();
  EXPECT_EQ(root->GetValue("a")->GetComment(), "one");
  EXPECT_THAT(root->GetValue("b")->AsCollection()->Comments, testing::ElementsAre("file", "below"));
  // For a collection in brackets, the comment behind the closing bracket is the one on its line.
  EXPECT_EQ(root->GetValue("d")->GetComment(), "list");
}
