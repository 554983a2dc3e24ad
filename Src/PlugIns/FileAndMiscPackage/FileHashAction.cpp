#include "PlugIns/FileAndMiscPackage/FileHashAction.h"

namespace Brantex {

bool TFileHashAction::Execute() {
  std::string file;
  if (!Expand("FileName", FileName, file)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"File [" + file + "] does not exist"});
  std::string digest;
  try {
    digest = THash::GetHashStringFromFile(file, Algorithm, [this] { return IsStopSignalled(); });
  } catch (const EOSError& e) {
    throw EFailAction(e.what());
  }
  if (UpperCase) digest = Text::Upper(digest);
  const std::string result = " " + Text::Lower(EnumName(Algorithm)) + " hash [" + digest + "]";
  if (!Variable.empty()) SetVariable(Variable, digest);
  LogSuccess(Variable.empty() ? "File [" + file + "]" + result : "Variable [" + Variable + "] set to" + result);
  return true;
}

bool TFileHashAction::Validate(TMwActionValidationError& error) {
  return Require(error, FileName, "FileName", "Filename has not been set");
}

// clang-format off
const TClass& TFileHashAction::Class() {
  using T = TFileHashAction;
  static const TClass& info = Describe<T, TMwAction>("TFileHashAction")
      .Title("Get File Hash", "hash Checksum SHA").HelpPage(3301)
      .StoredAs("tfilehashaction")
      .Summary("Computes a hash of a file.")
      .Sample(R"(tfilehashaction
begin
  filename = "%PROJECTDIR%/file.txt"
  variable = NAME
end)")
      .Published<&T::FileName>("FileName").Help("The file")
      .Published<&T::Variable>("Variable").Help("Gets the hash")
      .Published<&T::Algorithm>("Algorithm").Help("How it is computed")
      .Published<&T::UpperCase>("UpperCase").Help("Whether it is written in capital letters");
  return info;
}

}  // namespace Brantex
