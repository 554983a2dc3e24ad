#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Does with a file what the desktop does with it: opens it in the user's program for its kind, prints it, or runs it.
class TMwShellExecute : public TMwAction {
 public:
  CORVANE_CLASS(TMwShellExecute)
  TMwShellExecute() { SetCanTerminate(true); }
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + Action + " " + FFileSpec + " ]"; }
  const std::string& GetFileSpec() const { return FFileSpec; }
  void SetFileSpec(const std::string& value);  // refuses wildcards

  std::string Action = "print";  // the verb
  TCommandText Parameters;
  TPathText WorkingDir;
  bool WaitForCompletion = false;  // for a minute at most

 private:
  bool Print(const std::string& file, const std::string& folder);
  std::optional<std::string> Ask(const std::string& program, const std::vector<std::string>& arguments, const std::string& folder);
  TFileName FFileSpec;
};

}  // namespace Brantex
