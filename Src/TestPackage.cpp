// The smallest action package, for tests of how packages are loaded.
#include <stdexcept>

#include "Core/Actions/Base.h"
#include "Core/Packages/ActionService.h"
#include "Core/Packages/LoadContext.h"

namespace Brantex {

class TGreetAction : public TMwAction {
 public:
  CORVANE_CLASS(TGreetAction)
  bool Execute() override {
    std::string who;
    if (!Expand("Who", Who, who)) return false;
    LogInfo("Hello " + who);
    return true;
  }
  std::string Who;
};

const TClass& TGreetAction::Class() {
  static const TClass& info =
      Describe<TGreetAction, TMwAction>("TGreetAction").Title("Greet").StoredAs("test.greet").Published<&TGreetAction::Who>("Who");
  return info;
}

}  // namespace Brantex

void MwRegister(Brantex::IPackageLoadContext& context) {
  if (context.IsSystemVariableDefined("FromTestPackage")) throw std::runtime_error("registered twice");
  context.AddSystemVariable("FromTestPackage", "here", "");
  Brantex::ActionService().RegisterAction<Brantex::TGreetAction>("Test");
}
