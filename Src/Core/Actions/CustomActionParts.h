#pragma once
#include "Core/Actions/CustomActionFaces.h"

// What all actions have in common whose settings and work others define.
namespace Brantex {

// The automatic description: "{Property}" is the property's value, but for a secret, "{?Property:then:else?}" depends on whether it is set.
// `change` may give a value another form.
std::string DescribeByFormat(const std::string& format, const std::string& actionName, const TPropertyStore& properties,
                             const std::function<std::string(const std::string&)>& change = {});

// What an editor and help texts show of the properties, as TMwAction tells it of those of a class.
void AddPropertyAliases(const std::vector<PropertyDefinition>& properties, TStrings& list);
void AddPropertyHelp(const std::vector<PropertyDefinition>& properties, TStrings& list);
void AddPropertiesWith(bool PropertyDefinition::*flag, const std::vector<PropertyDefinition>& properties, TStrings& list);

// Takes what the implementation finds wrong, while the action validates itself.
class TCustomActionValidation : public IMwActionValidation {
 public:
  void AddValidationErrorMessage(const std::string& propName, const std::string& message) override;
  void AddOptionsValidationError(const std::string& message, const std::shared_ptr<TMwOptionsObject>& options) override;

 protected:
  TMwActionValidationError* FValidationErrors = nullptr;
};

// The time limit for the program that the implementation runs.
class TCustomActionTimeout : public IMwTimeoutAction {
 public:
  bool GetEnableTimeout() override { return FEnableTimeout && FCanTimeout; }
  void SetEnableTimeout(bool value) override { FEnableTimeout = value; }
  uint32_t GetTimeoutLength() override { return FTimeoutLength; }
  void SetTimeoutLength(uint32_t value) override { FTimeoutLength = value; }

 protected:
  void SetTimeoutOptions(TMwProcess& process);
  bool FCanTimeout = false, FEnableTimeout = false, FTerminateOnTimeout = true;
  uint32_t FTimeoutLength = 2;  // minutes
};

// The object that works for the action now, so that a terminate reaches it from another thread.
class TRunningImplementation {
 public:
  bool Execute(TMwAction& action, const std::shared_ptr<ICustomAction>& object, const std::shared_ptr<TCustomActionContext>& context);
  void Terminate(TMwAction& action);
  void Forget() { Set(nullptr, nullptr); }
  std::shared_ptr<TCustomActionContext> Context();  // null while none works

 private:
  void Set(std::shared_ptr<ICustomAction> object, std::shared_ptr<TCustomActionContext> context);
  std::mutex FLock;
  std::shared_ptr<ICustomAction> FObject;
  std::shared_ptr<TCustomActionContext> FContext;
};

// What the implementations of other actions have sent since this one has last worked.
class TCustomActionMail {
 public:
  void Read(TMwAction& action, const std::shared_ptr<TObject>& object, TCustomActionContext& context);

 private:
  size_t FRead = 0;
};

}  // namespace Brantex
