#include "PlugIns/Extras/EncryptPackageAction.h"

#include "Core/Actions/Custom/Types.h"
#include "Core/Actions/Helpers.h"
#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"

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
  if (!Expand("ActionPackageFile", ActionPackageFile, file) || !Expand("OutputFile", OutputEncryptedFile, output)) return false;
  KeepSecret(Password);
  if (FileOps::IsSame(file, output))
    return LogError("The encrypted package can't take the place of its own source, which nobody could read any more: " + output), false;
  if (!Text::EndsWith(output, ".pkgx")) return LogError("The name of an encrypted package ends in .pkgx: " + output), false;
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
  return Require(error, ActionPackageFile, "ActionPackageFile", "ActionPackageFile has not been set") &
         Require(error, Password, "PWDCookie", "Password has not been set") &
         Require(error, OutputEncryptedFile, "OutputEncryptedFile", "OutputEncryptedFile has not been set");
}

const TClass& TMwForgebenchEncryptPkgAction::Class() {
  using T = TMwForgebenchEncryptPkgAction;
  // clang-format off
  static const TClass& info = Describe<T, TMwAction>("TMwForgebenchEncryptPkgAction")
      .Title("Encrypt ActionPackage").HelpPage(7750, "Plugins\\EncryptPkgAction.html")
      .StoredAs("action.forgebench.package.encrypt")
      .Summary("Publishes a package of custom actions as an encrypted file.")
      .Sample(R"(action.forgebench.package.encrypt
begin
  actionpackagefile = "%PROJECTDIR%/Tools.pkg"
  outputencryptedfile = "%PROJECTDIR%/Tools.pkgx"
end)", R"(It needs a password, too: "corvane encrypt Build.cvp5 action.forgebench.package.encrypt.pwdcookie" makes its line.)")
      .Section("Export options")
      .Published<&T::ActionPackageFile>("ActionPackageFile").Caption("ActionPackage file").Help("The package definition to publish, a .pkg file")
      .Published<&T::OutputEncryptedFile>("OutputEncryptedFile").Caption("Encrypted output file")
          .Help("The encrypted package to write, a .pkgx file. Its scripts are hidden from a casual look, not safe from somebody who wants to read them: "
                "keep no passwords in them.")
      .Published<&T::Password>("PWDCookie").Encrypted("EncryptActionPackage").Caption("Password").Hidden()
          .Help("The password that an editor asks for before it opens the package. Projects use its actions without it.")
      .Published<&T::EncryptForCorvane>("EncryptForCorvane").Default(false).Help("Kept for older projects: there is one form of encrypted packages.")
      .Published<&T::GetPackageVersion, &T::SetPackageVersion>("PackageVersion").Default(80).Hidden();
  // clang-format on
  return info;
}

}  // namespace Brantex
