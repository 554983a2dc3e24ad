#include "PlugIns/FileAndMiscPackage/MwReadTextFileAction.h"

#include "Core/Utils/FileInfo.h"

namespace Brantex {

bool TMwReadTextFileAction::Execute() {
  std::string path;
  if (!Expand("FileName", FileName, path)) return false;
  if (!FileOps::IsFile(path)) return FailWith(*this, {"ERROR - File does not exists: " + path});
  try {
    LogInfo("Reading file...");
    std::string text = TFileReader::LoadFromFile(path);
    if (!MwVariable.empty() && PutContentsInVar) PutIntoVariable(text);
    RunScriptForLines(text);
  } catch (const Exception& e) {
    return FailWith(*this, {"Failed to read from text file:", e.what()});
  }
  LogSuccess("Successfully read file " + path);
  return true;
}

void TMwReadTextFileAction::PutIntoVariable(std::string& text) {
  std::erase(text, '\0');
  if (!EscapeVariables) return SetExpression(MwVariable, text);  // a template of the project's author
  LogInfo("Escaping variables...");
  SetVariable(MwVariable, text);
}

void TMwReadTextFileAction::RunScriptForLines(const std::string& text) {
  if (!HasScript(*this, "OnReadLine")) return;
  for (const std::string& line : Text::SplitLines(text)) {
    if (IsStopSignalled()) return;
    if (!RunScript(*this, "OnReadLine", {{"LineText", line}})) throw Exception("The script \"OnReadLine\" failed.");
  }
}

bool TMwReadTextFileAction::Validate(TMwActionValidationError& error) {
  return Require(error, FileName, "FileName", "Filename has not been set");
}

std::string TMwReadTextFileAction::GetFormattedDescription() {
  return GetActionName() + " [ " + FileName.substr(FileName.find_last_of("/\\") + 1) + " ]";
}

// clang-format off
const TClass& TMwReadTextFileAction::Class() {
  using T = TMwReadTextFileAction;
  static const TClass& info = Describe<T, TMwAction>("TMwReadTextFileAction")
      .Title("Read Text File").HelpPage(3260, "Plugins\\ReadTextFile.html")
      .StoredAs("tmwreadtextfileaction")
      .Summary("Reads a text file into a variable, or line by line into the script OnReadLine.")
      .Sample(R"(tmwreadtextfileaction
begin
  filename = "%PROJECTDIR%/file.txt"
  putcontentsinvar = true
  mwvariable = NAME
end)")
      .Published<&T::AllowSharedReading>("AllowSharedReading").Help("Has no effect here: others may always write to the file").NoEffect()
      .Section("Read Text File")
      .Published<&T::FileName>("FileName").Caption("File Name").Help("Name of file to read")
      .Published<&T::MwVariable>("MwVariable").Caption("Variable").Help("Gets the text; needs putcontentsinvar").Needs("putcontentsinvar")
      .Published<&T::PutContentsInVar>("PutContentsInVar").Caption("Put File Contents in Variable")
          .Help("Put the contents of the file into a variable")
      .Published<&T::EscapeVariables>("EscapeVariables").Caption("Escape Variables")
          .Help("Whether %NAME% in the file stays text; off: it means the variable of that name")
      .Event("OnReadLine", "Runs for each line of the file, LineText.")
          .Gets("LineText", "The line");
  return info;
}

}  // namespace Brantex
