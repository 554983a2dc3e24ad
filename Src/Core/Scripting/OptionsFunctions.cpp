#include "Core/Scripting/OptionsFunctions.h"

#include "Core/Actions/Base.h"
#include "Core/Options/Custom.h"
#include "Core/Options/Service.h"
#include "Core/Packages/LoaderService.h"
#include "Core/Scripting/Service.h"

namespace Brantex {
namespace {

class TOptionsAPIGlobalWrapper : public TObject {
 public:
  CORVANE_CLASS(TOptionsAPIGlobalWrapper)
  explicit TOptionsAPIGlobalWrapper(PAction action) : FAction(std::move(action)) {}
  TVariant GetOptionsObject(const std::string& name) {
    CorePackageLoaderService().LoadWaiting();  // a part of a name may mean any settings
    POptionsObject options = OptionsService().FindScriptOptions(name);
    const auto custom = std::dynamic_pointer_cast<TMwUserOptionsObject>(options);
    if (!custom) return options ? TVariant(options) : TVariant::Null();
    for (const std::string& secret : FAction ? custom->Secrets() : std::vector<std::string>()) FAction->HideSecret(secret);
    return custom->GetPropertyStore();
  }

 private:
  const PAction FAction;  // may be null
};

// clang-format off
const TClass& TOptionsAPIGlobalWrapper::Class() {
  static const TClass& info = Describe<TOptionsAPIGlobalWrapper>("TOptionsAPIGlobalWrapper")
      .Method<&TOptionsAPIGlobalWrapper::GetOptionsObject>("GetOptionsObject(name): The settings of that name, such as \"Logging\" or those of a package, to "
          "be read and changed. Nothing when there are none");
  return info;
}
// clang-format on

}  // namespace

void RegisterOptionsFunctions() {
  CoreScriptingService().RegisterGlobalWrapper(
      [](const TScriptContext& context) -> std::shared_ptr<TObject> { return New<TOptionsAPIGlobalWrapper>(context.Action); });
}

}  // namespace Brantex
