#include "PlugIns/Extras/EncryptPackageAction.h"

#include "Core/Actions/Custom/Types.h"
#include "Core/Utils/Path.h"
#include "Core/Validation.h"

namespace Brantex {
namespace {

bool Load(TMwUserActionPackageDef& package, const std::string& file, std::string& error) {
  if (!TPathUtils::FileExists(file)) return error = "The file does not exist", false;
  try {
    return package.LoadFromXMLFile(file, error, false, false);
  } catch (const std::exception& e) {
    error = e.what();
    return false;
  }
}

}  // namespace

bool TMwForgebenchEncryptPkgAction::Execute() {
  std::string file, output, error;
  if (!TryExpandExpression("ActionPackageFile", ActionPackageFile, file, true) || !TryExpandExpression("OutputFile", OutputEncryptedFile, output, true)) return false;
  file = TPathUtils::Native(file);
  output = TPathUtils::Native(output);
  KeepSecret(Password);
  TMwUserActionPackageDef package;
  package.PackageVersion = FPackageVersion;
  if (!Load(package, file, error)) return LogError("Error loading action package: " + file + "\r\n" + error), false;
  for (const std::string& warning : package.Warnings) LogWarning(file + ": " + warning);
  try {
    ExportActionPackage(package, Password, output);
  } catch (const std::exception& e) {
    LogError(std::string("Error: ") + e.what());
    return false;
  }
  LogSuccess("ActionPackage encrypted to: " + output);
  return true;
}

bool TMwForgebenchEncryptPkgAction::Validate(TMwActionValidationError& error) {
  const size_t before = error.Errors.size();
  if (ActionPackageFile.empty()) error.AddError("ActionPackageFile", "ActionPackageFile has not been set");
  if (Password.empty()) error.AddError("Password", "Password has not been set");
  if (OutputEncryptedFile.empty()) error.AddError("OutputEncryptedFile", "OutputEncryptedFile has not been set");
  return error.Errors.size() == before;
}

const TClass& TMwForgebenchEncryptPkgAction::Class() {
  using T = TMwForgebenchEncryptPkgAction;
  static const TClass& info = Describe<T, TMwAction>("TMwForgebenchEncryptPkgAction")
      .StoredAs("action.forgebench.package.encrypt")
      .Published<&T::ActionPackageFile>("ActionPackageFile")
      .Published<&T::OutputEncryptedFile>("OutputEncryptedFile")
      .Published<&T::Password>("PWDCookie").Encrypted("EncryptActionPackage")
      .Published<&T::EncryptForCorvane>("EncryptForCorvane").Default(false)
      .Published<&T::GetPackageVersion, &T::SetPackageVersion>("PackageVersion").Default(80);
  return info;
}

}  // namespace Brantex
