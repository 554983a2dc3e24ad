#include "PlugIns/Internet/Package.h"

#include "Core/Actions/Service.h"
#include "Core/Packages/LoadContext.h"

#include "PlugIns/Internet/ICQAction.h"

namespace Brantex {
namespace {

struct TActionTypeRow {
  const TClass& (*Class)();
  const char* Icon;
  const char* Pages;  // of the editor, in the order of their tabs
};

template <class T>
constexpr TActionTypeRow Row(const char* icon, const char* pages = "") {
  return {&T::Class, icon, pages};
}

// Lists of action types show this order.
constexpr TActionTypeRow kActionTypes[] = {
    Row<TICQAction>("HICQ", "TICQFrame"),
};

}  // namespace

void RegisterInternetPackage(bool isIDE) {
  for (const TActionTypeRow& row : kActionTypes) {
    ActionService().RegisterAction("Internet", row.Class(), row.Icon);
    if (isIDE && *row.Pages) ActionService().RegisterPropertyPages(row.Class(), Text::Split(row.Pages, ' '));
  }
}

}  // namespace Brantex

extern "C" void MwRegister(Brantex::IPackageLoadContext& context) { Brantex::RegisterInternetPackage(context.GetIsIDE()); }
