#include "Core/Scripting/DotNet/Classes.h"

#include "Core/Actions/Custom/Service.h"
#include "Core/Actions/TestProjectRun.h"
#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

using ::testing::AllOf;
using ::testing::EndsWith;
using ::testing::HasSubstr;

// Actions whose work classes do, with a real compiler and runtime.
struct TDotNetClassesTest : Test::TProjectRunTest {
  ~TDotNetClassesTest() override {
    Instance = nullptr;
    for (const std::string& file : Files) CustomActionServices().UnloadPackage(file);
  }

  // An assembly beside the packages of the test.
  void Build(const std::string& name, const std::string& source) {
    const std::string file = Folder / (name + ".cs");
    WriteAll(file, "using System; using System.Threading; using Corvane.CustomActions;\n" + source);
    const std::string command =
        "mcs -target:library -r:" + TPathUtils::GetAppPath() + "Corvane.CustomActions.dll -out:" + Folder / (name + ".dll");
    ASSERT_EQ(std::system((command + " " + file).c_str()), 0);
  }
  // A class with the usual rest around the body of Execute.
  static std::string Class(const std::string& name, const std::string& body, const std::string& more = {}) {
    return "public class " + name + " : ICustomAction {\n" +
           (more.find("CanTerminate") == more.npos ? "public bool CanTerminate { get { return true; } }\n" : "") +
           (more.find("Validate") == more.npos ? "public bool Validate(ICustomActionValidateContext context) { return true; }\n" : "") +
           (more.find("Terminate(") == more.npos ? "public void Terminate(ICustomActionExecuteContext context) {}\n" : "") + more +
           "public bool Execute(ICustomActionExecuteContext context) {\n" + body + "\n}}\n";
  }
  // The type of the class `name` is stored as "action.name".
  static std::string Action(const std::string& name, const std::string& base = "Standard Action", const std::string& properties = {},
                            const std::string& assembly = "Work") {
    return "<action name=\"" + name + "\" id=\"{" + name + "}\" serialize-as=\"action." + Text::Lower(name) +
           "\" type=\"DotNet\" assembly=\"" + assembly + "\" progid=\"" + name + "\" base=\"" + base + "\"><properties>" + properties +
           "</properties></action>";
  }
  void Load(const std::string& actions) {
    const std::string file = Folder / ("test" + std::to_string(Files.size()) + ".pkg");
    WriteAll(file, "<mwactionpackage name=\"Test\">" + actions + "</mwactionpackage>");
    Files.push_back(file);
    CustomActionServices().LoadPackages(false, false, file);
  }
  std::vector<std::string> Files;
};

TEST_F(TDotNetClassesTest, AClassDoesTheWorkAndKeepsItsStateForTheNextPass) {
  Build("Work", Class("Count", "context.SendLogMessage(context.Properties[\"Name\"] + \" \" + ++times); return true;", "int times;"));
  Load(Action("Count", "Standard Action", "<property name=\"Name\"/>"));
  EXPECT_EQ(Run("action.count as.name=Ann\naction.count name=Bob"), "> Count\nAnn 1\n> Count\nBob 1\nok");
}

}  // namespace
}  // namespace Brantex
