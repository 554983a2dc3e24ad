#include "Core/Variables/WrittenNames.h"

#include <gtest/gtest.h>

namespace Brantex {
namespace {

// A script that works in /srv/data and is about to delete /srv/data/keep/a.log.
std::string Found(const std::string& script, const std::string& place = {}, bool mayGo = true,
                  const std::string& path = "/srv/data/keep/a.log") {
  TWrittenNames names;
  names.Read(script);
  names.AddValue("/srv/data");
  names.AddPlace(place, mayGo);
  const std::string why = names.WhyNot(path), before = "it names \"";
  const size_t at = why.find(before);
  return at == why.npos ? why : why.substr(at + before.size(), why.find('"', at + before.size()) - at - before.size());
}

TEST(WrittenNames, WhatAScriptNamesWithABackslashIsSpared) {
  for (const char* text : {R"(var keep = DATA + "\\keep";)", R"(p.toLowerCase().indexOf('\\KEEP\\') < 0)", R"(!/\\keep\\/.test(p))",
                           R"(new RegExp("\\\\keep\\\\"))", R"(keep = r"\keep")", R"(re.search(r"\\keep\\", p))",
                           R"(fnmatch(p, "*\\keep\\*"))", R"(f"{d}\\keep")", R"(fso.BuildPath(DATA, "keep\\a.log"))",
                           R"(for p in glob.glob(d): n = p.split("\\")[-1])", R"(n = p.split("\\")[-1]; os.remove(p))"})
    EXPECT_NE(Found(text), "") << text;
  EXPECT_EQ(Found("x = \"\\\\keep\""), "\\keep");
  TWrittenNames names;
  names.AddValue("/srv/data\\keep");  // of a variable
  EXPECT_NE(names.WhyNot("/srv/data/keep"), "");
  EXPECT_EQ(names.WhyNot("/srv/data/old"), "");
}

TEST(WrittenNames, RightScriptsMayDelete) {
  for (
      const char* text :
      {R"(new RegExp("\\keep"))", R"(re.search(r"\keep\b", p))", R"(/\keep\b/.test(p))", R"(user == "CORP\\keep")", R"("\\keep{a}")",
       R"(t.replace("D:\\keep\\", ""))", R"(t.replace("\\old\\", "\\keep\\"))", R"(open("\\\\nas\\keep\\x"))",
       R"(p.indexOf("\\keep") < 0 && p.indexOf("/keep") < 0)", R"(p.replace(/\//g, "\\").indexOf("\\keep"))", R"(x(); // "\\keep")",
       "# '\\\\keep'", R"("\\keep"; q.replace("\\", "/"))", R"("\\data\\" + x)", R"("\\keeper\\a")",
       R"(t.WriteLine("copy ..\\keep\\a.exe " + x() + "\\keep\\b"); json.dump({"out": "..\\keep\\a"}, f))",
       R"(subprocess.run(["smbclient", "//nas/b", "-c", "cd b\\keep\\; mput *"]); q = "select a from b where c like 'D:\\keep\\%'" + "Software\\Keep\\A")",
       R"("/".join(p.split("\\")); os.remove(p))", R"(p = p.split("\\")[-1]; os.remove(p))"})
    EXPECT_EQ(Found(text), "") << text;
  const std::string text = R"(x = DATA + "\\keep";)";
  EXPECT_EQ(Found(text, "/srv/data\\keep\\*.log"), "");
  // Who only puts files there may mean to spare it.
  EXPECT_EQ(Found(text, "/srv/data\\keep", false), "");
  EXPECT_EQ(Found(text, "/srv/data\\keep", false, "/srv/data/keep"), "\\keep");
}

}  // namespace
}  // namespace Brantex
