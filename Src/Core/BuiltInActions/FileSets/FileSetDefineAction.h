#pragma once
#include "Core/Actions/ObjectDefineAction.h"
#include "Core/ProjectObjects/FileSets/Objects.h"

namespace Brantex {

// Brings a file set into the project and finds its files.
class TMwFileSetDefineAction : public TObjectDefineAction {
 public:
  CORVANE_CLASS(TMwFileSetDefineAction)
  TMwFileSetDefineAction() : TObjectDefineAction(TMwFileSetObject::kCategory) { SetCanTerminate(true); }
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void Terminate() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + GetObjectName() + " ]"; }
  bool ShowInCodeCompleteEx(const std::string& typeName, const std::string& propertyName) override;

  std::shared_ptr<TMwFileSetObject> GetFileSet() const { return std::dynamic_pointer_cast<TMwFileSetObject>(GetObject()); }
  std::string GetBaseDirectory() const { return GetFileSet() ? GetFileSet()->GetBaseDirectory() : std::string(); }
  void SetBaseDirectory(const std::string& value);
  void AddChildObject(const TSerializable& child) override;
  std::vector<std::string> GetDoubts() const override;

  bool FailIfNoFiles = false;
  bool IncludeDateSizeInLog = true;

 private:
  void LogFiles(const TMwFileSetObject& files);
  void LogSorting(const TMwFileSetObject& files);
};

}  // namespace Brantex
