#include "Core/ProjectObjects/DesignService.h"

#include "Core/ProjectObjects/Service.h"

namespace Brantex {
namespace {
std::shared_ptr<TMwProjectObjectDesignServiceImpl> designService;
}

std::shared_ptr<TMwProjectObjectDesignServiceImpl> MwProjectObjectDesignServices() { return designService; }
void SetMwProjectObjectDesignServices(const std::shared_ptr<TMwProjectObjectDesignServiceImpl>& service) { designService = service; }

std::shared_ptr<TMwProjectObjectList> TMwProjectObjectDesignServiceImpl::GetObjectList(const std::string& category) {
  if (!FProject) throw Exception("FProject is nil in TMwProjectObjectDesignServiceImpl.GetObjectList");
  auto found = New<TMwProjectObjectList>();
  std::shared_ptr<TMwProjectObjectList> all = FProject->GetProjectObjectList();
  for (int i = 0; i < all->GetCount(); ++i) {
    PProjectObject object = all->ProjectObjects(i);
    if (Text::Same(object->GetCategory(), category)) found->AddObject(object);
  }
  return found;
}

PProjectObject TMwProjectObjectDesignServiceImpl::GetRegisteredObject(const std::string& name, const std::string& category) {
  return FProject ? FProject->GetProjectObjectService()->GetRegisteredObject(name, category) : nullptr;
}

// clang-format off
const TClass& TMwProjectObjectDesignServiceImpl::Class() {
  static const TClass& info = Describe<TMwProjectObjectDesignServiceImpl>("TMwProjectObjectDesignServiceImpl")
      .Method<&TMwProjectObjectDesignServiceImpl::GetObjectList>("GetObjectList", {"category"})
      .Method<&TMwProjectObjectDesignServiceImpl::GetRegisteredObject>("GetRegisteredObject", {"name", "category"});
  return info;
}

}  // namespace Brantex
