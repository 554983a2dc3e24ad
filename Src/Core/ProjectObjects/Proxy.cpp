#include "Core/ProjectObjects/Proxy.h"

#include "Core/ProjectObjects/ExpressionObjects.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

void TProjectProxy::Init() {
  TSerializableObject::Init();
  FObjects = New<TMwProjectObjectList>();
  FProjectObjectService = New<TMwProjectObjectServiceImpl>(FObjects, FProject);
  FPropertySetService = New<TMwPropertySetServiceImpl>(FObjects, FProject);
  FFileSetService = New<TMwFileSetServiceImpl>(FObjects, FProject);
}

std::shared_ptr<TMwProjectObjectList> TProjectProxy::GetProjectObjectList() {
  auto merged = New<TMwProjectObjectList>();
  for (const PProjectObject& object : MergedObjects(*FObjects, FProject)) merged->AddObject(object);
  return merged;
}

void TProjectProxy::ResetProjectObjects() {
  FProject->ResetProjectObjects();
  FObjects->ResetObjects();
}

TVariant TProjectProxy::FindExpressionObject(std::string_view name) { return Brantex::FindExpressionObject(*this, name); }

const TClass& TProjectProxy::Class() {
  static const TClass& info = Describe<TProjectProxy, TSerializableObject>("TProjectProxy");
  return info;
}

}  // namespace Brantex
