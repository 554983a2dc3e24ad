#pragma once
#include <string>

namespace Brantex {

// What a package learns of the process that loads it, and the system variables that it adds.
class IPackageLoadContext {
 public:
  virtual ~IPackageLoadContext() = default;
  virtual bool GetIsIDE() = 0;  // property pages are registered for an editor only
  virtual void AddSystemVariable(const std::string& name, const std::string& defaultValue, const std::string& comment) = 0;
  virtual bool IsSystemVariableDefined(const std::string& name) = 0;
};

}  // namespace Brantex

// The entries of an action package. In MwRegister it registers its actions, options and classes; Initialize and Finalize do nothing unless the package
// defines its own.
extern "C" {
void MwRegister(Brantex::IPackageLoadContext& context);
void Initialize();
void Finalize();
}
