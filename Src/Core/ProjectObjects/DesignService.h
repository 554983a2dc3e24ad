#pragma once
#include "Core/ProjectObjects/List.h"

namespace Brantex {

// The named objects of the project that an editor host has open, so that its pages can offer their names.
class TMwProjectObjectDesignServiceImpl : public TObject {
 public:
  CORVANE_CLASS(TMwProjectObjectDesignServiceImpl)
  void SetProject(const PProject& project) { FProject = project; }
  std::shared_ptr<IProjectObjectList> GetObjectList(const std::string& category);  // those of a kind; raises without a project
  PProjectObject GetRegisteredObject(const std::string& name, const std::string& category);

 private:
  PProject FProject;
};

// Null outside an editor host, which sets it.
std::shared_ptr<TMwProjectObjectDesignServiceImpl> MwProjectObjectDesignServices();
void SetMwProjectObjectDesignServices(const std::shared_ptr<TMwProjectObjectDesignServiceImpl>& service);

}  // namespace Brantex
