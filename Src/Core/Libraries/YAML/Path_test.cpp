#include "Core/Libraries/YAML/Path.h"

#include "Core/Libraries/YAML/YAML.h"

using namespace Brantex;

namespace {
const char* const kShop = R"(
items:
  - {name: apple, price: 12, tags: [a, b], stock: {id: 1}}
  - {name: pear, price: 9.5, active: true, tags: []}
  - {name: first name, price: 30, hidden: yes}
  - {name: fig, limit: 30}
  - last
first name: x
max: 30
)";

std::string Find(const char* path) {
  TYAMLEmitOptions options;
  options.PrettyPrint = false;
  try {
    return TYAML::WriteToJSONString(*TYAML::LoadFromString(kShop).Query(path), options);
  } catch (const EYAMLPathError& e) {
    return e.what();
  }
}
}  // namespace

TEST(YAMLPath, SelectsNodes) {
  const std::pair<const char*, const char*> cases[] = {
      {"$.max", "[30]"},
      {" $ .items[0].stock.id", "[1]"},
      {"$['first name']", "[\"x\"]"},
      {"$.items[9].name", "[]"},
      {"$.items[4,0,4].name", "[\"apple\"]"},
      {"$.items[1:3].name", "[\"pear\",\"first name\"]"},
      {"$.items[-2:].name", "[\"fig\"]"},
      {"$.items[::2].name", "[\"apple\",\"first name\"]"},
      {"$.items[0].tags[*]", "[\"a\",\"b\"]"},
      {"$..id", "[1]"},
      {"$..tags..*", "[\"a\",\"b\"]"},
      {"$.items[0]..*", R"(["apple",12,["a","b"],"a","b",{"id":1},1])"},
      {"$.items[?(@.price > 10)].name", "[\"apple\",\"first name\"]"},
      {"$.items[?(@.active)].name", "[\"pear\"]"},
      {"$.items[?(@.name == 'first name' && !(@.active) || @.price == 9.5)].price", "[9.5,30]"},
      {"$.items[?(@.limit == $.max)].name", "[\"fig\"]"},
      {"$.items[?(@.tags size 2)].name", "[\"apple\"]"},
      {"$.items[?(@.name =~ '^f.g$')].name", "[\"fig\"]"},
      {"$.items[?(@.name in $.items[0])].name", "[\"apple\"]"},
      {"$.items[0].tags[?(@ == a)]", "[\"a\"]"},
  };
  for (auto& [path, result] : cases) EXPECT_EQ(Find(path), result) << path;
  TYAMLNode match;
  auto document = TYAML::LoadFromString(kShop);
  EXPECT_TRUE(document.QuerySingle("$..name", match));
  EXPECT_EQ(match->AsString(), "apple");
  EXPECT_FALSE(document.QuerySingle("$.none", match));
  EXPECT_TRUE(match->IsNull());
}

TEST(YAMLPath, TellsWhatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"items", "A YAML path must start with a root ($) operator."},
      {"$.a$", "Multiple root operators ($) in YAML path."},
      {"$['a'] ", "Operator in YAML path must start with dot (.) or bracket ([)."},
      {"$.", "Child operator in YAML path is missing a member name."},
      {"$..", "Recursive descent operator (..) in YAML path must be followed by another operator."},
      {"$['x\"]", "Quote mismatch in YAML path."},
      {"$['x", "Missing end quote in YAML path."},
      {"$[-1]", "Negative array index in YAML path not allowed."},
      {"$[1:2:3:4]", "Too many slice arguments in YAML path."},
      {"$[?(@.a == 1e5)]", "Invalid operand in filter expression."},
      {"$[?(@.a == failed)]", "Invalid operand in filter expression."},
      {"$[?((@.a)]", "Missing closing parenthesis in filter expression."},
  };
  for (auto& [path, error] : cases) EXPECT_EQ(Find(path), error) << path;
  for (char mark : {'(', '!'}) EXPECT_EQ(Find(("$[?(" + std::string(100000, mark)).c_str()), "Maximum nesting depth exceeded");
}
