#include "Core/ProjectObjects/Service.h"

namespace Brantex {

void TMwProjectObjectServiceImpl::UnRegisterObject(const PProjectObject& object) {
  if (!object) return;
  const std::string name = object->GetName(), category = object->GetCategory();
  FList->DeleteObject(name, category);
  const TMwProjectObjectServiceImpl* service = this;
  while (service->FRootProject) service = Of(service->FRootProject);
  service->FList->ForgetDefinitions(name, category);
}

TMwProjectObjectServiceImpl* TMwProjectObjectServiceImpl::Of(const PProject& project) {
  return project ? dynamic_cast<TMwProjectObjectServiceImpl*>(project->GetProjectObjectService().get()) : nullptr;
}

// A proxy is there for a part of a run only; what was defined where, its project knows.
void TMwProjectObjectServiceImpl::DefineObject(const PProjectObject& object) {
  if (FRootProject) Of(FRootProject)->DefineObject(object);
  else if (object) FList->DefineObject(object);
}

PProjectObject TMwProjectObjectServiceImpl::GetDefinedObject(const std::string& name, const std::string& category) {
  return FRootProject ? Of(FRootProject)->GetDefinedObject(name, category) : FList->GetDefinedObject(name, category);
}

PProjectObject TMwProjectObjectServiceImpl::GetRegisteredObject(const std::string& name, const std::string& category) {
  PProjectObject object = GetDefinedObject(name, category);
  if (!object) object = FList->GetObjectByName(name, category);
  return object || !FRootProject ? object : FRootProject->GetProjectObjectService()->GetRegisteredObject(name, category);
}

PProjectObject TMwProjectObjectServiceImpl::AcquireProjectObject(const std::string& name, const std::string& category) {
  return TMwProjectObjectList::AcquireObject(GetRegisteredObject(name, category));
}

void TMwProjectObjectServiceImpl::ReleaseObject(const PProjectObject& object) {
  if (!FList->ReleaseObject(object) && FRootProject) FRootProject->GetProjectObjectService()->ReleaseObject(object);
}

// clang-format off
const TClass& TMwProjectObjectServiceImpl::Class() {
  static const TClass& info = Describe<TMwProjectObjectServiceImpl>("TMwProjectObjectServiceImpl")
      .Method<&TMwProjectObjectServiceImpl::RegisterObject>("RegisterObject(object): Makes it known under its name, unless there is one of that name and kind")
      .Method<&TMwProjectObjectServiceImpl::UnRegisterObject>("UnRegisterObject(object): Forgets the one that has this name and kind")
      .Method<&TMwProjectObjectServiceImpl::GetRegisteredObject>("GetRegisteredObject(name, category): The one of that name and kind, such as FileSetObject or PropertySetObject; nothing when there is none")
      .Method<&TMwProjectObjectServiceImpl::IsDuplicateObject>("IsDuplicateObject(name, category): Whether the name is taken")
      .Method<&TMwProjectObjectServiceImpl::AcquireProjectObject>("AquireProjectObject(name, category): The same as GetRegisteredObject, for this thread alone until ReleaseObject")
      .Method<&TMwProjectObjectServiceImpl::ReleaseObject>("ReleaseObject(object): Lets others have it again");
  return info;
}
// clang-format on

std::vector<PProjectObject> MergedObjects(const TMwProjectObjectList& own, const PProject& rootProject) {
  std::vector<PProjectObject> out = *own.Items();
  std::shared_ptr<TMwProjectObjectList> behind = rootProject ? rootProject->GetProjectObjectList() : nullptr;
  for (int i = 0; behind && i < behind->GetCount(); ++i) {
    PProjectObject object = behind->ProjectObjects(i);
    if (!own.GetObjectByName(object->GetName(), object->GetCategory())) out.push_back(object);
  }
  for (PProjectObject& object : out) {
    const std::string name = object->GetName(), category = object->GetCategory();
    auto defined =
        rootProject ? TMwProjectObjectServiceImpl::Of(rootProject)->GetDefinedObject(name, category) : own.GetDefinedObject(name, category);
    if (defined) object = defined;
  }
  return out;
}

std::shared_ptr<TMwPropertySetList> TMwPropertySetServiceImpl::GetPropertySetList(const std::string& names) {
  TStrings wanted;
  wanted.SetCommaText(names);
  auto sets = FOwnSets.All();
  if (!wanted.Empty()) std::erase_if(sets, [&](const auto& set) { return wanted.IndexOf(set->GetName()) < 0; });
  return New<TMwPropertySetList>(std::move(sets));
}

// clang-format off
const TClass& TMwPropertySetServiceImpl::Class() {
  static const TClass& info = Describe<TMwPropertySetServiceImpl>("TMwPropertySetServiceImpl")
      .Method<&TMwPropertySetServiceImpl::GetPropertySetList>("GetPropertySetList(names): Those of these names, parted by commas, or all of them, with Count and PropertySets(index)")
      .Method<&TMwPropertySetServiceImpl::GetPropertySetByName>("GetPropertySetByName(name): One of them; nothing when there is none")
      .Method<&TMwPropertySetServiceImpl::GetPropertySetIndex>("GetPropertySetIndex(name): Its number; -1 when there is none")
      .Method<&TMwPropertySetServiceImpl::GetPropertySetByIndex>("GetPropertySetByIndex(index): The one of this number; the first is 0");
  return info;
}

const TClass& TMwFileSetServiceImpl::Class() {
  static const TClass& info = Describe<TMwFileSetServiceImpl>("TMwFileSetServiceImpl")
      .Method<&TMwFileSetServiceImpl::GetFileSetList>("GetFileSetList(): All of them, with Count and FileSets(index)")
      .Method<&TMwFileSetServiceImpl::GetFileSetByName>("GetFileSetByName(name): One of them; nothing when there is none")
      .Method<&TMwFileSetServiceImpl::GetFileSetByIndex>("GetFileSetByIndex(index): The one of this number; the first is 0")
      .Method<&TMwFileSetServiceImpl::GetFileSetIndex>("GetFileSetIndex(name): Its number; -1 when there is none");
  return info;
}

const TClass& TMwPropertySetList::Class() {
  static const TClass& info = Describe<TMwPropertySetList>("TMwPropertySetList")
      .Published<&TMwPropertySetList::GetCount>("Count")
      .Method<&TMwPropertySetList::FindByName>("FindPropertySetByName", {"name"})
      .Indexed<&TMwPropertySetList::GetItem>("PropertySets", true);
  return info;
}

const TClass& TMwFileSetList::Class() {
  static const TClass& info = Describe<TMwFileSetList>("TMwFileSetList")
      .Published<&TMwFileSetList::GetCount>("Count")
      .Method<&TMwFileSetList::FindByName>("FindFileSetByName", {"name"})
      .Indexed<&TMwFileSetList::GetItem>("FileSets", true);
  return info;
}

}  // namespace Brantex
