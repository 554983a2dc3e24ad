// PackageNames LIBRARY: writes the names by which projects and scripts know what an action package brings into a file beside it. With that the package may wait
// until somebody asks for one of them.
#include <unistd.h>

#include "Core/Init.h"
#include "Core/Packages/LoaderService.h"
#include "Core/Scripting/Service.h"
#include "Core/Serialization/Common.h"
#include "Core/Utils/Path.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

struct TNames : std::set<std::string> {
  void Add(const std::vector<std::string>& names) { insert(names.begin(), names.end()); }
  TNames() {
    Add(TSerializationRegistry::GetStoredNames());
    Add(CoreScriptingService().ConstantNames());
  }
};

// What a script or a variable could meet without a name that is listed.
struct TContext : TPackageLoadContext {
  using TPackageLoadContext::TPackageLoadContext;
  void AddSystemVariable(const std::string&, const std::string&, const std::string&) override { IsNeededAtOnce = true; }
  bool IsNeededAtOnce = false;
};

size_t Others() {
  const TCoreScriptingService& service = CoreScriptingService();
  return service.Classes().size() + service.GlobalObjects().size() + service.GlobalWrappers().size();
}

void WriteNames(const std::string& package) {
  const std::string file = std::filesystem::path(package).replace_extension(".names").string();
  unlink(file.c_str());
  InitCore();
  const TNames before;
  const size_t others = Others();
  TContext context(false);
  CorePackageLoaderService().LoadPackage(package, context);
  if (context.IsNeededAtOnce || Others() != others) return;
  std::string text;
  for (const std::string& name : TNames()) {
    if (!before.contains(name)) text += name + "\n";
  }
  ReplaceFile(file, text);
}

}  // namespace
}  // namespace Brantex

int main(int, char** words) {
  try {
    Brantex::WriteNames(std::filesystem::absolute(words[1]).string());
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
  }
  _exit(0);  // the package may have made what nobody frees
}
