#include "PlugIns/FileAndMiscPackage/FRunProg.h"

#include <unistd.h>

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/TextParts.h"

namespace Brantex {

// ---- Both ------------------------------------------------------------------------------------------------------------------------------

void TCustomRunProgramAction::SetSuccessRC(uint32_t value) {
  ReturnCodeToCheck = value;
  ReturnCodeComparator = rcLessThanEqualTo;
  EnableReturnCodeCheck = true;
}

bool TCustomRunProgramAction::GetCommandLine(TCommandLine& builder) {
  if (!WaitForCompletion && CaptureOutput) {
    LogWarning("WARNING: To Capture Output you must enable Wait For Completion. No output will be captured.");
  }
  FReturnCode = kNoReturnCode;
  try {
    builder.AddArgument(GetCommandLineParams(), {}, qtNone);
    ExpandExpression(StartInDir, true);  // only for its errors, which read like those of the parameters
  } catch (const std::exception& e) {
    return FailWith(*this, {"Unable to Execute Program  : ", std::string("--> ") + e.what()});
  }
  return true;
}

std::string TCustomRunProgramAction::GetStartingDir(const std::string& exe) { return ExpandExpression(StartInDir, true); }

void TCustomRunProgramAction::BeforeExecute(TCommandLine& builder) {
  TMwExecuteAbstractAction::BeforeExecute(builder);
  OutputEncoding = OutputCodePage == kDefaultCodePage ? TEncoding::UTF8 : OutputCodePage == 0 ? TEncoding::ANSI : TEncoding{OutputCodePage};
}

bool TCustomRunProgramAction::IsReturnCodeGood() const {
  switch (ReturnCodeComparator) {
    case rcLessThan: return FReturnCode < ReturnCodeToCheck;
    case rcLessThanEqualTo: return FReturnCode <= ReturnCodeToCheck;
    case rcEqualTo: return FReturnCode == ReturnCodeToCheck;
    case rcNotEqual: return FReturnCode != ReturnCodeToCheck;
    case rcGreaterThanEqualTo: return FReturnCode >= ReturnCodeToCheck;
    case rcGreaterThan: return FReturnCode > ReturnCodeToCheck;
  }
  return false;
}

bool TCustomRunProgramAction::InterpretResult(int exitCode) {
  FReturnCode = uint32_t(exitCode);
  if (!WaitForCompletion) return exitCode == TMwProcess::kStillActive;
  return !EnableReturnCodeCheck || IsReturnCodeGood();
}

void TCustomRunProgramAction::ReportResult(bool success) {
  if (FReturnCode == kNoReturnCode) return;  // it didn't come to its end, and the log says why
  const std::string code = std::to_string(FReturnCode);
  if (!WaitForCompletion) return success ? LogInfo("Program started.") : LogError("Program execution failed with error code " + code);
  if (success && CaptureOutput && EnableReturnCodeCheck) return;
  const TStatusTag good = EnableReturnCodeCheck ? TStatusTag::Success : TStatusTag::Information;
  SendMessage("Program returned code  : " + code, success ? good : TStatusTag::Error);
}

// clang-format off
const TClass& TCustomRunProgramAction::Class() {
  using T = TCustomRunProgramAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TCustomRunProgramAction")
      .Abstract()
      .Published<&T::Params>("Params").Help("What stands behind the program on its command line")
      .Published<&T::StartInDir>("StartInDir").Names<TFolderName>().Help("The folder in which the program starts")
      .Published<&T::CaptureOutput>("LogOutput").Default(true).Help("Whether the log shows what the program says")
      .Published<&T::CaptureOutput>("CaptureOutput").Default(true).Hidden()
      .Published<&T::WaitForCompletion>("WaitForCompletion").Default(true).Help("Whether the run waits until the program has ended")
      .Published<&T::HideWindow>("HideWindow").Default(true).Help("Whether the program shows no window")
      .Published<&T::GetReturnCodeToCheck, &T::SetSuccessRC>("SuccessRC").NotStored().Hidden()
      .Published<&T::GetReturnCode>("ReturnCode").Hidden()
      .Published<&T::RedirectStdErr>("RedirectStdErr").Default(true).Help("Whether its error output counts as its output")
      .Published<&T::LiveCapture>("EnableLiveCapture").Default(true)
          .Help("Whether each line is logged at once and not when the program has ended")
      .Published<&T::InputFile>("InputFile").Names<TFileName>().Help("A file that the program reads as its input")
      .Published<&T::OutputCodePage>("OutputCodePage").Default(kDefaultCodePage)
          .Help("The encoding of its output, as a number: 1 and 65001 are UTF-8, 1252 is Western European")
      .Published<&T::EnableReturnCodeCheck>("EnableReturnCodeCheck").Default(true).Help("Whether a wrong return code is a failure")
      .Published<&T::ReturnCodeToCheck>("ReturnCodeToCheck").Default(0).Help("The return code of a success")
      .Published<&T::ReturnCodeComparator>("ReturnCodeComparator").Default(rcEqualTo).Help("How to compare the return code with it")
      .Published<&T::GetProcessID>("ProcessID").Help("Gets the number of the process")
      .Redeclare("EnableTimeout").Help("Whether the program has only a limited time")
      .Redeclare("TimeoutLength").Help("With EnableTimeout: how many minutes the program has")
      .Redeclare("TerminateOnTimeout")
          .Help("Whether the program is ended when its time is over; otherwise it goes on. The action fails in both cases");
  return info;
}
// clang-format on

// ---- Execute Program -------------------------------------------------------------------------------------------------------------------

std::string TRunProgramAction::GetExecutable() {
  std::string program;
  if (!TryExpandExpression("Program Name", ProgramName, program, true)) return {};
  return WithoutExpressions(StripQuotes(program));
}

bool TRunProgramAction::Validate(TMwActionValidationError& error) {
  return Require(error, ProgramName, "Program", "The program to execute has not been set");
}

// clang-format off
const TClass& TRunProgramAction::Class() {
  static const TClass& info = Describe<TRunProgramAction, TCustomRunProgramAction>("TRunProgramAction")
      .StoredAs("trunprogramaction")
      .Title("Execute Program", "Run Launch Application Executable").HelpPage(511, "Plugins\\RunProgram.html")
      .Summary("Runs a program, logs what it says and fails when its return code is wrong.")
      .Section("Program")
      .Published<&TRunProgramAction::ProgramName>("ProgramName").Names<TFileName>().Caption("Program File")
          .Help("The program: its path, or a name that PATH finds, such as ls")
      .Redeclare("Params").Caption("Parameters")
          .Help("Its parameters; quotes keep blanks together. No shell reads them: for | and > there is Run DOS Command")
      .Redeclare("StartInDir").Caption("Start In Directory").Help("The folder in which the program starts")
      .Redeclare("WaitForCompletion").Caption("Wait For Completion").Help("Whether the run waits until the program has ended")
      .Redeclare("LogOutput").Caption("Log Output").Help("Whether the log shows what the program says; needs WaitForCompletion")
      .Redeclare("EnableLiveCapture").Caption("Live Output Capture")
          .Help("Whether each line is logged at once and not when the program has ended")
      .Redeclare("HideWindow").Caption("Hide Window").Help("Kept for older projects: it does nothing")
      .Section("Return Code")
      .Redeclare("EnableReturnCodeCheck").Caption("Check Return Code")
          .Help("Whether a wrong return code is a failure; needs WaitForCompletion")
      .Redeclare("ReturnCodeToCheck").Caption("Value")
      .Redeclare("ReturnCodeComparator").Caption("Comparator")
          .Help("How the return code compares with ReturnCodeToCheck when all went well")
      .Redeclare("ProcessorAffinity")
          .Help("The processors that it may use, as a sum: 1 the first, 2 the second, 4 the third, and so on; 0: all")
      .Redeclare("ExtraCmdLineParamsAtStart").Help("More parameters, before those in Params")
      .Redeclare("ExtraCmdLineParamsAtEnd").Help("More parameters, behind those in Params")
      .Redeclare("ImpersonateToken").Help("The password of the user in ImpersonateUserName")
      .Redeclare("ImpersonateUserName").Help("The user who runs the program, with ImpersonateUser")
      .Redeclare("ImpersonateUseNetCredOnly").Help("Kept for older projects: with it the program runs as the present user");
  return info;
}
// clang-format on

// ---- Run DOS Command -------------------------------------------------------------------------------------------------------------------

bool TCustomRunDosCMDAction::GetCommandLine(TCommandLine& builder) {
  builder.AddArgument("-c", {}, qtNone);
  return TCustomRunProgramAction::GetCommandLine(builder);
}

// A command that is nothing but the name of a file runs this file, whatever characters its path holds.
std::string TCustomRunDosCMDAction::GetCommandLineParams() {
  const std::string command = TCustomRunProgramAction::GetCommandLineParams();
  if (command.find_first_of("\"'") != command.npos) return command;
  std::string file = TPathUtils::ExpandRelativePath(command, ExpandExpression(StartInDir, true));
  if (!TPathUtils::FileExists(file)) file = TPathUtils::ExpandRelativePath(command);
  if (!TPathUtils::FileExists(file)) return command;
  const bool isProgram = access(file.c_str(), X_OK) == 0;
  std::string known;
  if (command.find('/') == command.npos && (isProgram ? IsFromOthers(file, command) : TPathUtils::SearchPath({}, command, known)))
    return command;  // not a text "date"
  return (isProgram ? "'" : "/bin/sh '") + Text::Replace(file, "'", "'\\''") + "'";
}

// All that follows the switch is one text for the shell, which alone knows what blanks and quotes in it mean.
void TCustomRunDosCMDAction::BeforeExecute(TCommandLine& builder) {
  TCustomRunProgramAction::BeforeExecute(builder);
  FParametersToLog = builder.GetAsLogString();
  const auto shellSwitch = builder.GetArgumentByName("-c");
  std::vector<std::string> command;
  while (builder.GetArgument(builder.GetCount() - 1) != shellSwitch) {
    const auto last = builder.GetArgument(builder.GetCount() - 1);
    command.insert(command.begin(), last->GetAsString());
    builder.RemoveArgument(last);
  }
  const std::string text = Text::Replace(Text::Join(command, " "), "\r\n", "\n");  // a carriage return would belong to the last word
  shellSwitch->Value = Quoted(text.empty() ? " " : text);
  shellSwitch->Quoted = qtDouble;
}

bool TCustomRunDosCMDAction::Validate(TMwActionValidationError& error) {
  return Require(error, Params, "DOS Command", "The DOS command has not been set");
}

// clang-format off
const TClass& TCustomRunDosCMDAction::Class() {
  static const TClass& info = Describe<TCustomRunDosCMDAction, TCustomRunProgramAction>("TCustomRunDosCMDAction")
      .Title("Run DOS Command / Batch File").HelpPage(512, "Plugins\\RunDosCommand.html")
      .Abstract()
      .Redeclare("SuccessRC").Hidden().Help("Minimum return code to be considered a successfull execution")
      .Redeclare("Params").Hidden()
      .Section("Dos Command")
      .Redeclare("StartInDir").Caption("Start In Directory")
      .Redeclare("LogOutput").Caption("Capture Output")
      .Redeclare("HideWindow").Caption("Hide Window").Help("Kept for older projects: it does nothing")
      .Redeclare("WaitForCompletion").Caption("Wait For Completion")
      .Redeclare("EnableLiveCapture").Caption("Live Output Capture")
      .Redeclare("ExtraCmdLineParamsAtStart").Help("Switches of the shell itself, such as -e: the command ends at its first failure")
      .Redeclare("ExtraCmdLineParamsAtEnd").Help("More text at the end of the command");
  return info;
}

const TClass& TRunDosCMDAction::Class() {
  static const TClass& info = Describe<TRunDosCMDAction, TCustomRunDosCMDAction>("TRunDosCMDAction")
      .StoredAs("trundoscmdaction")
      .Redeclare("Params").NotStored()  // the same text as Command
      .Summary("Runs a command of the shell, logs what it says and fails when its return code is wrong.")
      .Published<&TRunDosCMDAction::Params>("Command").Caption("DOS Command or batch file to run (including parameters)")
          .Help("The command for the shell (sh), in one line or more, such as: cp -r site backup && ls backup");
  return info;
}

}  // namespace Brantex
