#pragma once
#include "Core/ProjectObjects/List.h"
#include "Platform/Strings.h"

namespace Brantex {

// The named objects of the project that an editor host has open, so that its pages can offer their names.
class TMwProjectObjectDesignServiceImpl : public TObject {
 public:
  CORVANE_CLASS(TMwProjectObjectDesignServiceImpl)
  void SetProject(const PProject& project) { FProject = project; }
  std::shared_ptr<TMwProjectObjectList> GetObjectList(const std::string& category);  // those of a kind; raises without a project
  PProjectObject GetRegisteredObject(const std::string& name, const std::string& category);

 private:
  PProject FProject;
};

// Null outside an editor host, which sets it.
std::shared_ptr<TMwProjectObjectDesignServiceImpl> MwProjectObjectDesignServices();
void SetMwProjectObjectDesignServices(const std::shared_ptr<TMwProjectObjectDesignServiceImpl>& service);

// The objects of a kind in the project that the editor has open; only those whose text stands in the comma-separated list, unless it is
// empty. None outside an editor host.
template <class T>
std::vector<std::shared_ptr<T>> DesignObjects(const std::string& wanted, std::string (T::*textOf)() const) {
  std::vector<std::shared_ptr<T>> found;
  auto service = MwProjectObjectDesignServices();
  if (!service) return found;
  TStrings texts;
  texts.SetCommaText(wanted);
  auto objects = service->GetObjectList(T::kCategory);
  for (int i = 0; i < objects->GetCount(); ++i) {
    auto object = Supports<T>(objects->ProjectObjects(i));
    if (object && (texts.Empty() || texts.IndexOf((object.get()->*textOf)()) >= 0)) found.push_back(object);
  }
  return found;
}

}  // namespace Brantex
