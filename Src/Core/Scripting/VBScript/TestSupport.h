#pragma once
#include "Core/Scripting/VBScript/VBScript.h"
#include "Platform/Text.h"

namespace Brantex::Test {

// For tests that are written as scripts: Check value, expected compares two values as texts.
class TChecks : public TObject, public IDispatch {
 public:
  int GetIDOfName(std::string_view name) override { return Text::Same(name, "Check") ? 1 : -1; }
  TVariant Invoke(int, TInvokeKind, std::vector<TVariant>& arguments) override {
    ++Count;
    EXPECT_EQ(arguments.at(0).ToText(), arguments.at(1).ToText()) << "in check " << Count;
    return {};
  }
  int Count = 0;
};

// Runs the script, which must hold checks.
inline void RunChecks(const std::string& text, std::stop_token stop = {}) {
  auto checks = New<TChecks>();
  TVBScript script(stop);
  script.AddItem("Checks", checks, true);
  try {
    script.Compile({{"checks", text}});
    script.Run();
  } catch (const EScriptError& e) {
    ADD_FAILURE() << e.Number << " " << e.Message() << " in line " << e.Line;
  }
  EXPECT_GT(checks->Count, 0);
}

}  // namespace Brantex::Test
