#pragma once
#include "Core/Actions/CustomActionParts.h"

namespace Brantex {

// The action as the scripts of its package see it: "Enabled", "IgnoreFailure", "Description" and its own properties by name, then all that
// code of others may ask of an action.
class TMwUserActionInfo : public TMwActionInfo {
 public:
  using TMwActionInfo::TMwActionInfo;
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override;

 private:
  std::shared_ptr<TCustomEnvironmentBlock> FEnvironmentBlock;  // made when somebody asks for it
};

// What an implementation gets with each call. A script knows it as "Context": the properties, the action's info, the sets and objects of
// the project, and what the action can do for it (SendLogMessage, ExpandExpression, SetVariable, ExecuteScriptEvent, ...). AddError counts
// while it validates.
class TMwCustomActionContext : public TObject, public IDispatch, public TCustomActionContext {
 public:
  TMwCustomActionContext(TMwAction& action, const std::shared_ptr<TPropertyStore>& properties);
  void Detach();  // whoever kept it gets errors from then on

  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override;

 private:
  std::weak_ptr<TMwAction> FAction;
};

}  // namespace Brantex
