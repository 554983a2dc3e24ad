#include "PlugIns/FileAndMiscPackage/MwIFCOMClassRegistered.h"

#include "Core/Scripting/RuntimeObjects.h"
#include "Platform/Guid.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {
bool TMwIfCOMClassRegistered::Validate(TMwActionValidationError& error) {
  return !UseProgID || Require(error, ProgID, "ProgID", "The name of the object has not been set");
}

bool TMwIfCOMClassRegistered::Execute() {
  const std::string what = UseProgID ? "Programmatic ID" : "Class ID (GUID)";
  std::string id;
  if (!Expand(what, UseProgID ? ProgID : CLSID, id)) return FailWith(*this, {what + " is invalid."});
  if (!UseProgID) {
    if (!id.starts_with('{') && !id.ends_with('}')) id = "{" + id + "}";
    if (!IsGUIDString(id)) return FailWith(*this, {"Class ID " + id + " is not a valid GUID."});
  }
  FRegistered = CanCreateScriptObject(id);
  LogInfo("COM Class " + id + (FRegistered ? " is registered." : " is not registered."));
  if (FailIfNotRegistered) return TestResult();
  if (!TestResult()) SetActionStatus(TMwActionStatus::bsCompletedSkipped);
  return true;
}

// clang-format off
const TClass& TMwIfCOMClassRegistered::Class() {
  using T = TMwIfCOMClassRegistered;
  static const TClass& info = Describe<T, TMwAction>("TMwIfCOMClassRegistered")
      .Summary("Runs its children when scripts can create an object, such as Scripting.FileSystemObject.")
      .Sample(R"(tmwifcomclassregistered
begin
  progid = Scripting.FileSystemObject
  action.group
  begin
    description = "What to do when scripts can create one"
  end
end)")
      .Title("If COM Class Registered").HelpPage(5080, "Plugins\\IfCOMReg.html")
      .StoredAs("tmwifcomclassregistered")
      .Published<&T::CLSID>("CLSID").Help("Its class ID, such as {0D43FE01-F093-11CF-8940-00A0C9054228} for Scripting.FileSystemObject; needs useprogid = false")
      .Published<&T::ProgID>("ProgID").Help("The name with which scripts create the object")
      .Published<&T::UseProgID>("UseProgID").Help("Whether progid counts; otherwise CLSID")
      .Published<&T::Invert>("Invert").Help("Whether the children run when there is no such object")
      .Published<&T::FailIfNotRegistered>("FailIfNotRegistered").Help("Whether the action fails when the children would not run");
  return info;
}

}  // namespace Brantex
