/*
 * Tests reading and writing through the public functions, mostly by a round trip: a text is
 * loaded, written in some style and loaded again. Where layouts may differ, the JSON form of both
 * sides is compared, as it shows the meaning without the style. Where the layout itself matters,
 * the expected text is spelled out. Sample files come from the source tree, and files that a test
 * writes go to a temporary folder. The last test lowers global limits and has to put them back for
 * the others.
 */
#include "Core/Libraries/YAML/YAML.h"

#include <sstream>

#include "Platform/Text.h"
#include "Platform/Threads.h"

using namespace Brantex;
using namespace Brantex::Test;

namespace {

std::string DataFile(const char* name) { return SourceDir() / "Src/Core/Libraries/YAML/TestData" / name; }

// YAML text with "|" for each line break.
std::string Rewritten(const char* text, const TYAMLEmitOptions& options = {}) {
  // Just the root is written, not the document, so neither directives nor document markers turn up
  // in the result.
  return Text::Replace(TYAML::WriteToString(*TYAML::LoadFromString(text).GetRoot(), options), "\r\n", "|");
}

}  // namespace

// Files as other tools write them. The JSON beside a YAML file is what another reader made of it.
TEST(YAML, ReadsForeignFiles) {
  auto pipeline = TYAML::LoadFromFile(DataFile("pipeline.yml"));
  EXPECT_EQ(TYAML::WriteToJSONString(pipeline), TYAML::WriteToJSONString(TYAML::LoadFromFile(DataFile("pipeline.json"))));
  // The leading zero has to survive, which it wouldn't if the value passed through a number.
  EXPECT_EQ(pipeline.GetRoot()->GetValue("env")->GetValue("ZIP")->AsString(), "01234");
  auto manifests = TYAML::LoadAllFromFile(DataFile("manifests.yaml"));
  // Stops the test here if the count is off, since the loop below indexes three documents.
  ASSERT_EQ(manifests.size(), 3u);
  auto expected = TYAML::LoadFromFile(DataFile("manifests.json")).AsSequence();
  for (int i = 0; i < 3; ++i) EXPECT_EQ(TYAML::WriteToJSONString(manifests[size_t(i)]), TYAML::WriteToJSONString(*expected->GetItem(i)));

  // Callers read JSON without the JSON mode.
  auto answer = TYAML::LoadFromString(ReadAll(DataFile("answer.json"))).GetRoot();
  // The text joins JSON escapes with "#", ": " and braces, which mean something in plain YAML but
  // not inside quotes, and ends with a character beyond 16 bits.
  EXPECT_EQ(answer->GetValue("data")->GetValue("data")->GetValue("password")->AsString(), "p\u00e4ss \"w\"\\/\t#1: {x} \U0001F600");
  EXPECT_EQ(answer->GetValue("lease_duration")->AsInteger(), 2764800);
  EXPECT_EQ(answer->GetValue("warnings")->AsSequence()->GetString(0), "Endpoint ignored these unrecognized parameters: [ttl]");
}

TEST(YAML, WritesWhatItReadsBackAlike) {
  // The first way is the default one; the others change one aspect each, or two that belong
  // together.
  std::vector<TYAMLEmitOptions> ways(7);
  ways[1].IndentSize = 1;
  ways[2].IndentSize = 4;
  ways[3].Format = TYAMLOutputFormat::Flow;
  ways[4].Format = TYAMLOutputFormat::Mixed;
  ways[5].QuoteStrings = ways[5].EmitExplicitNull = true;
  ways[6].BlockScalarStyle = TYAMLBlockScalarStyle::Literal;
  ways[6].BlockChompingIndicator = TYAMLBlockChompingIndicator::Strip;
  for (const char* file : {"pipeline.yml", "manifests.yaml", "answer.json"}) {
    for (auto& document : TYAML::LoadAllFromFile(DataFile(file))) {
      std::string json = TYAML::WriteToJSONString(document);
      // The JSON written here has to pass the strict mode too, and come out letter for letter the
      // same.
      EXPECT_EQ(TYAML::WriteToJSONString(TYAML::LoadFromString(json, {.JSONMode = true})), json);
      for (size_t i = 0; i < ways.size(); ++i) {
        std::string text = TYAML::WriteToString(*document.GetRoot(), ways[i]);
        // A block comes back with CR LF between its lines, a stripped one without a line break at its end.
        auto meaning = [&](const std::string& written) {
          // Works on the escapes in the JSON text. The order counts: "one\r\ntwo\r\n" first
          // becomes "one\ntwo\n" and then "one\ntwo". The other way round, the last \r would be
          // left over. Both sides go through it, since the original still has its final line
          // break.
          return i < 6 ? written : Text::Replace(Text::Replace(written, "\\r\\n", "\\n"), "\\n\"", "\"");
        };
        EXPECT_EQ(meaning(TYAML::WriteToJSONString(TYAML::LoadFromString(text))), meaning(json)) << file << " " << i << "\n" << text;
      }
    }
  }
}

TEST(YAML, LaysOutCollections) {
  const char* text =
      "name: Ann\ntags: [a, b]\nempty: {}\nitems:\n- a: []\n  b: {x: 1}\n  c: [1]\n- {}\n- [c]\nset:\n  ? x\n  ? [y, null]\n";
  // By default the flow style of the input isn't kept: [a, b] becomes a block. Exceptions are
  // empty collections, which have no block form, and a collection that is a key, like [y, null] in
  // the set.
  EXPECT_EQ(Rewritten(text),
            "name: Ann|tags:|  - a|  - b|empty:|  {}|items:|  - a:|      []|    b:|      x: 1|    c:|      - 1|  - {}|  -|    - c|set:|  ? "
            "x|  ? [y, null]|");
  EXPECT_EQ(Rewritten("name: Ann\ntags: [a, b]\nempty: {}", {.Format = TYAMLOutputFormat::Mixed}), "name: Ann|tags: [a, b]|empty: {}|");
  // Inside an item of a sequence, a flow mapping goes to its own line below the key, while a flow
  // sequence stays beside it. A sequence that is itself an item goes below the dash.
  EXPECT_EQ(Rewritten("- a: {x: 1}\n  b: {x: 1}\n  c: [1]\n- [1]", {.Format = TYAMLOutputFormat::Mixed}),
            "- a:|    {x: 1}|  b:|    {x: 1}|  c: [1]|-|  [1]|");
  EXPECT_EQ(Rewritten("'a:b': 1\nc: [!pt 2, ~]", {.Format = TYAMLOutputFormat::Flow}), "{'a:b': 1, c: [!pt 2, null]}|");
  // A null in a block is written as nothing after "y: ", whereas the flow case above spells it
  // out. A tag stays on the line of its key or dash, with the mapping below it.
  EXPECT_EQ(Rewritten("a: !pt\n  x: 1 # one\nb: !pt 5\nc:\n- !pt {y: null}"), "a: !pt|  x: 1 # one|b: !pt 5|c:|  - !pt|    y: |");
}

TEST(YAML, WritesBlocksThatKeepTheirLines) {
  // The first "|" in "a: ||" is the literal mark, the second a line break. Folding would turn a
  // single break into a space, so the folded form puts an empty line between one and two. Where
  // lines are indented, or the text starts with a break, quotes take over.
  const struct {
    const char *Text, *Literal, *Folded;
  } cases[] = {
      {"one\ntwo\n", "a: ||  one|  two|", "a: >|  one||  two|"},
      {"one\n\n  two\n", "a: ||  one|  |    two|", "a: \"one\\n\\n  two\\n\"|"},
      {"\none\n", "a: \"\\none\\n\"|", "a: \"\\none\\n\"|"},
  };
  for (auto& c : cases) {
    auto mapping = std::make_shared<TYAMLMapping>();
    mapping->AddOrSetValue("a", c.Text);
    for (auto [style, written] :
         {std::pair(TYAMLBlockScalarStyle::Literal, c.Literal), std::pair(TYAMLBlockScalarStyle::Folded, c.Folded)}) {
      std::string text = TYAML::WriteToString(*mapping, {.BlockScalarStyle = style});
      EXPECT_EQ(Text::Replace(text, "\r\n", "|"), written);
      // A block is read back with CR LF between its lines, so the breaks are evened out before
      // comparing.
      EXPECT_EQ(Text::Replace(TYAML::LoadFromString(text).AsMapping()->GetObjectString("a"), "\r\n", "\n"), c.Text);
    }
  }
}

TEST(YAML, OptionsHaveTheirLeast) {
  // The fields raise too small a value as they are set, even in an initialiser: 0 becomes 1, and
  // 40 becomes 80.
  TYAMLEmitOptions options{.IndentSize = 0, .MaxLineLength = 40};
  EXPECT_EQ(options.IndentSize, 1);
  EXPECT_EQ(options.MaxLineLength, 80);
}

TEST(YAML, QuotesTextsThatWouldBeReadAsSomethingElse) {
  // Three outcomes: plain, single quotes with an inner quote doubled, and double quotes where a
  // backslash or an escape is needed. "--all" stays plain because no space follows its dash,
  // unlike "- a", and it isn't the marker "---".
  const std::pair<const char*, const char*> cases[] = {
      {"hello", "hello"},
      {"", "''"},
      {"no", "'no'"},
      {"Null", "'Null'"},
      {"True", "'True'"},
      {"123", "'123'"},
      {"1e3", "'1e3'"},
      {"1_000", "'1_000'"},
      {".5", "'.5'"},
      {"2001-12-14", "'2001-12-14'"},
      {"0x1F", "'0x1F'"},
      {"a: b", "'a: b'"},
      {"it's", "'it''s'"},
      {" x", "' x'"},
      {"- a", "'- a'"},
      {"-", "'-'"},
      {"--all", "--all"},
      {"---", "'---'"},
      {"$(a)", "'$(a)'"},
      {"C:\\x", "\"C:\\\\x\""},
      {"a\tb\n", "\"a\\tb\\n\""},
      {"a\u00a0\u2028", "\"a\\_\\L\""},
      {"<<", "'<<'"},
      {"\x01\"", "\"\x01\\\"\""},
  };
  auto mapping = std::make_shared<TYAMLMapping>();
  for (auto& [text, written] : cases) {
    EXPECT_EQ(TYAML::WriteToString(TYAMLValue(TYAMLValueType::String, text)), written + std::string("\r\n")) << text;
    // Each text serves as a key as well, since a key such as "no" or "<<" would change its meaning
    // without quotes.
    mapping->SetObjectValue(text, text);
  }
  auto again = TYAML::LoadFromString(TYAML::WriteToString(*mapping)).AsMapping();
  // A key that was taken for a merge or fell together with another would show in the count.
  ASSERT_EQ(again->GetCount(), mapping->GetCount());
  for (auto& [text, written] : cases) {
    EXPECT_TRUE(again->GetValue(text)->IsString()) << text;
    EXPECT_EQ(again->GetObjectString(text), text);
  }
}

TEST(YAML, KeepsNumbersExact) {
  // Numbers keep their digits where a machine type can't hold them: the second has 30 digits, and
  // 1e999 is beyond a double. JSON allows neither a plus sign nor leading zeros, so +007 becomes 7
  // there, and it has no infinity, so -.inf becomes null. The last text merely starts like a
  // timestamp and stays a string.
  const struct {
    const char *Text, *YAML, *JSON;
  } cases[] = {
      {"18446744073709551615", "18446744073709551615", "18446744073709551615"},
      {"123456789012345678901234567890", "123456789012345678901234567890", "123456789012345678901234567890"},
      {"3.141592653589793", "3.141592653589793", "3.141592653589793"},
      {"0.000001", "1E-6", "1E-6"},
      {"1.0", "1.0", "1.0"},
      {"1e999", "1e999", "1e999"},
      {"0x10", "16", "16"},
      {"+007", "+007", "7"},
      {"-.inf", "-.inf", "null"},
      {"on", "true", "true"},
      {"2024-01-02 03:04:05 \"x\"", "'2024-01-02 03:04:05 \"x\"'", R"("2024-01-02 03:04:05 \"x\"")"},
  };
  for (auto& [text, yaml, json] : cases) {
    auto root = TYAML::LoadFromString(text).GetRoot();
    EXPECT_EQ(TYAML::WriteToString(*root), yaml + std::string("\r\n"));
    EXPECT_EQ(TYAML::WriteToJSONString(*root), json);
  }
}

TEST(YAML, WritesDocumentsWithTheirDirectives) {
  auto documents = TYAML::LoadAllFromString("%YAML 1.1\n%TAG !e! tag:example,2000:\n---\n# lost\n- !e!a 1\n---\nx");
  EXPECT_EQ(TYAML::WriteToString(documents), "---\r\n- !e!a 1\r\n...\r\n\r\n---\r\nx\r\n...\r\n");
  auto& options = documents[0].GetOptions();
  // Writing the list has switched the markers on in the first document for good. They are checked
  // and switched off in one go, so that the next text shows what the directives bring by
  // themselves.
  EXPECT_TRUE(std::exchange(options.EmitDocumentMarkers, false));
  options.EmitYAMLDirective = options.EmitTagDirectives = true;
  // "---" is there even without markers, because directives must be closed by it; the end mark
  // "..." is gone.
  EXPECT_EQ(documents[0].ToYAMLString(), "%YAML 1.1\r\n%TAG !e! tag:example,2000:\r\n---\r\n- !e!a 1\r\n");
  documents[0].GetOptions() = {.PrettyPrint = false};
  // The first document's options hold for the whole array, so it is compact although the second
  // document has its defaults.
  EXPECT_EQ(TYAML::WriteToJSONString(documents), "[[1],\"x\"]");
  EXPECT_EQ(TYAML::WriteToJSONString(std::vector<TYAMLDocument>()), "");
}

TEST(YAML, WritesFilesInTheEncodingOfTheOptions) {
  TTempDir dir;
  auto document = TYAML::LoadFromString("a: \u00e9\U0001F600");
  // Covers both byte orders of UTF-16, where the second character takes a surrogate pair.
  for (TEncoding encoding : {TEncoding::UTF8, TEncoding::UTF16, TEncoding::UTF16BE}) {
    document.GetOptions().Encoding = encoding;
    document.GetOptions().WriteBOM = true;
    document.WriteToFile(dir / "a.yaml");
    EXPECT_EQ(ReadAll(dir / "a.yaml"), std::string(encoding.Preamble()) + encoding.Encode("a: \u00e9\U0001F600\r\n"));
    // No encoding is passed in: the reader has to find it out from the file.
    EXPECT_EQ(TYAML::LoadFromFile(dir / "a.yaml").GetRoot()->GetValue("a")->AsString(), "\u00e9\U0001F600");
  }
  std::ostringstream stream;
  stream << "x";  // no mark in the midst of a stream
  // WriteBOM is still on from the loop, so the missing mark below is due to what the stream
  // already holds.
  document.GetOptions().Encoding = TEncoding::UTF8;
  TYAML::WriteToJSONStream(document, stream);
  // U+1F600 is escaped as its surrogate pair: less 0x10000 it is 0xF600, whose upper ten bits give
  // D83D and lower ten DE00. The accented letter is written as it is.
  EXPECT_EQ(stream.str(), "x{\r\n  \"a\": \"\u00e9\\uD83D\\uDE00\"\r\n}");
  std::vector<TYAMLDocument> none;
  TYAML::WriteToFile(none, dir / "none.yaml");
  EXPECT_FALSE(std::filesystem::exists(dir / "none.yaml"));
  // On Linux each write to this device fails for want of space. The stream buffers, so the error
  // may come as late as the flush and must still be raised.
  std::ofstream full("/dev/full");
  EXPECT_THROW(TYAML::WriteToStream(document, full), Exception);
  // The ending counts in capitals too. As YAML this text would be fine; in JSON mode the key lacks
  // its quotes.
  WriteAll(dir / "b.JSON", "{a: 1}");
  EXPECT_THROW(TYAML::LoadFromFile(dir / "b.JSON"), EYAMLParseException);
  EXPECT_THROW(TYAML::LoadFromFile(dir / "missing"), Exception);
}

// Three aliases of three aliases of ...: small to read, huge to write.
TEST(YAML, RefusesTextsBeyondReason) {
  std::string laughs = "- &a0 lol\n";
  // Each line triples the one before, so the last stands for 3^39 or about 4 * 10^18 texts, though
  // the input has just 40 lines.
  for (int i = 1; i < 40; ++i) {
    std::string alias = "*a" + std::to_string(i - 1);
    laughs += "- &a" + std::to_string(i) + " [" + alias + ", " + alias + ", " + alias + "]\n";
  }
  auto document = TYAML::LoadFromString(laughs);
  // The old limits are copied before they are changed below, and come back however the test ends.
  const TFinally restoring([nodes = YAMLMaxNodes, size = YAMLMaxTextSize] { YAMLMaxNodes = nodes, YAMLMaxTextSize = size; });
  YAMLMaxNodes = 100'000;
  YAMLMaxTextSize = 1'000'000;
  EXPECT_THROW(TYAML::WriteToString(document), Exception);
  EXPECT_THROW(TYAML::WriteToJSONString(document), Exception);
  EXPECT_THROW(document.Query("$..*"), EYAMLPathError);

  std::string merges = "x: &x\n", tags;
  for (int i = 0; i < 1100; ++i) tags += "%TAG !" + std::to_string(i) + "! y\n";
  for (int i = 0; i < 200; ++i) merges += " k" + std::to_string(i) + ": 1\n";
  // 200 mappings that each merge the 200 keys of x make 40,000 entries out of a short text.
  for (int i = 0; i < 200; ++i) merges += "m" + std::to_string(i) + ":\n  <<: *x\n";
  EXPECT_THROW(TYAML::LoadFromString(merges), EYAMLParseException);
  EXPECT_THROW(TYAML::LoadFromString(tags + "---\nx"), EYAMLParseException);

  TTempDir dir;
  WriteAll(dir / "huge.yaml", "");
  // Sets the length to 2^40 bytes without writing them, so the file takes hardly any room on most
  // file systems, yet is far too large to be loaded.
  std::filesystem::resize_file(dir / "huge.yaml", uintmax_t(1) << 40);
  EXPECT_THROW(TYAML::LoadFromFile(dir / "huge.yaml"), Exception);
}
