#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Points a project's reference to a COM library at the version that is registered on this machine.
class TMwDotNetComReferenceFixAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwDotNetComReferenceFixAction)
  bool Execute() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ProjectFile + " ]"; }

  std::string ProgID;         // such as "Word.Document"
  std::string ReferenceName;  // as the project shows it
  TFileName ProjectFile;

 private:
  struct TLibrary {
    std::string Guid;
    int64_t Major = 0, Minor = 0;
  };
  bool FindLibrary(const std::string& progID, TLibrary& library);
  bool FindVersion(TLibrary& library);
  bool Update(const std::string& file, const char* language, const std::string& name, const TLibrary& library);
};

}  // namespace Brantex
