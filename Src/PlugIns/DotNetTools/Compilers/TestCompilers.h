#pragma once
#include "PlugIns/DotNetTools/TestDotNetTools.h"

namespace Brantex::Test {

struct TCompilersTest : TDotNetToolsTest {
  TCompilersTest() {
    for (const char* name : {"csc.exe", "vbc.exe", "vjc.exe"}) MakeTool(std::string("net/v4.0.30319/") + name);
    MakeTool("sdk/resgen.exe", "cp \"$1\" \"$2\"");
    std::filesystem::create_directory("p");
    Environment::Set("DEVICE", "p/a.csdproj");
    Environment::Set("SPACE", "N.S");
    Environment::Set("OUT", "o\\");  // as projects from Windows have it
  }
  // The options that the compiler gets, each followed by "|"; the log when it was not started.
  std::string Options(const std::string& action) {
    std::filesystem::remove("p/mwresp.rsp");
    const std::string log = Log(action);
    if (!std::filesystem::exists("p/mwresp.rsp")) return log;
    const std::string text = Short(ReadAll("p/mwresp.rsp"));
    EXPECT_TRUE(text.starts_with("\xEF\xBB\xBF"));
    return Text::Replace(text.substr(3), "\r\n", "|");
  }
};

}  // namespace Brantex::Test
