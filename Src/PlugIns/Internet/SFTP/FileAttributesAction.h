#pragma once
#include "PlugIns/Internet/SFTP/BaseAction.h"

namespace Brantex {

// Puts chosen attributes of a remote file into variables.
class TSFTPFileAttributesAction : public TSFTPStepAction, public IActionRenameVariableReferences {
 public:
  CORVANE_CLASS(TSFTPFileAttributesAction)
  void GetHiddenProperties(TStrings& list) override;  // also the pairs, which have a page
  void RenameVariableReference(const TStrings& renames) override;
  std::string RemoteFile;
  std::shared_ptr<TStrings> AttributeVariablePairs = New<TStrings>();  // lines attribute=variable
  bool FailOnVariableSetErrors = false, FailOnAttributeGetErrors = false;

 protected:
  bool DoSFTPOperation(TSFTPConnectionObject& connection) override;

 private:
  bool Apply(const TSftpAttributes& attributes, const std::string& name, const std::string& variable);
};

}  // namespace Brantex
