#include "PlugIns/FileAndMiscPackage/MwIFCOMClassRegistered.h"

#include "Core/Scripting/RuntimeObjects.h"
#include "Platform/Guid.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {
namespace {

bool CanBeMade(const std::string& programmaticID) {
  try {
    return CreateScriptObject(programmaticID) != nullptr;
  } catch (const Exception&) {
    return false;
  }
}

}  // namespace

bool TMwIfCOMClassRegistered::Execute() {
  const std::string what = UseProgID ? "Programmatic ID" : "Class ID (GUID)";
  std::string id;
  if (!TryExpandExpression(what, UseProgID ? ProgID : CLSID, id, true)) return FailWith(*this, {what + " is invalid."});
  if (!UseProgID) {
    if (!id.starts_with('{') && !id.ends_with('}')) id = "{" + id + "}";
    if (!IsGUIDString(id)) return FailWith(*this, {"Class ID " + id + " is not a valid GUID."});
  }
  FRegistered = UseProgID && CanBeMade(id);
  LogInfo("COM Class " + id + (FRegistered ? " is registered." : " is not registered."));
  if (FailIfNotRegistered) return TestResult();
  if (!TestResult()) SetActionStatus(TMwActionStatus::bsCompletedSkipped);
  return true;
}

// clang-format off
const TClass& TMwIfCOMClassRegistered::Class() {
  using T = TMwIfCOMClassRegistered;
  static const TClass& info = Describe<T, TMwAction>("TMwIfCOMClassRegistered")
      .Title("If COM Class Registered").HelpPage(5080, "Plugins\\IfCOMReg.html")
      .StoredAs("tmwifcomclassregistered")
      .Published<&T::CLSID>("CLSID")
      .Published<&T::ProgID>("ProgID")
      .Published<&T::UseProgID>("UseProgID")
      .Published<&T::Invert>("Invert")
      .Published<&T::FailIfNotRegistered>("FailIfNotRegistered");
  return info;
}

}  // namespace Brantex
